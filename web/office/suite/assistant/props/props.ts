import type { PropSpec } from './prop.ts';
import { signs } from './signs.ts';
import { things } from './things.ts';

/** Everything that a pose can show beside him, by name. */
export const scoutProps: Readonly<Record<string, PropSpec>> = { ...signs, ...things };

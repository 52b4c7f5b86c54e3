import type { InjectionKey } from 'vue';
import type { icon } from './icons.ts';

/**
 * Where components get their icons. The shell provides it to every Vue application in the page, so that no app has to
 * bundle the drawings. The key is the same in every copy of this module.
 */
export const ICON_SOURCE: InjectionKey<typeof icon> = Symbol.for('ostrel.icons');

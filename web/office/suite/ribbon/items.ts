import type { RibbonControl, RibbonItem } from '../contract.ts';

/** A big icon above its label, for what a group is mostly used for. */
export const large = (cmd: string): RibbonControl => ({ cmd, size: 'large' });

export const row = (...items: RibbonItem[]): RibbonControl => ({ row: items });

/** Icon and label also within a row. */
export const labelled = (cmd: string): RibbonControl => ({ cmd, size: 'medium' });

/** The command's own label changes with what it would do, but a button keeps its text. */
export const ASSISTANT: RibbonControl = { cmd: 'showAssistant', label: 'Assistant' };

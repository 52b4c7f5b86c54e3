import { h } from '../../suite/core/dom.ts';

/** Boxes to tick, or buttons of which one is on, in columns. */
export const choices = (controls: readonly HTMLElement[]): HTMLElement => h('div', { class: 'choices' }, [...controls]);

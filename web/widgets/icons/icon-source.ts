import type { InjectionKey } from 'vue';

/**
 * Gives the SVG text of an icon by its name, or nothing. The shell provides it to every Vue application in the page, so
 * that no app has to bundle the drawings. The key is the same in every copy of this module.
 */
export const ICON_SOURCE: InjectionKey<(name: string) => string> = Symbol.for('ostrel.icons');

import { inject, type InjectionKey, provide } from 'vue';
import type { MessageKey, MessageVars } from '../../core/i18n/translate.ts';
import { escapeHtml } from '../../../src/common/escape-html.ts';

/** What drawing a reply takes. An app has all four on its `os`. */
export interface BubbleServices {
  t(key: MessageKey, vars?: MessageVars): string;
  icon(name: string): string;
  /** Markdown to HTML that is safe to put into the page. */
  md(text: string): string;
  /** Draws the formulas, code colours and diagrams of rendered Markdown, in its own time. */
  typeset(element: HTMLElement): unknown;
}

export const PLAIN_BUBBLES: BubbleServices = { t: String, icon: () => '', md: escapeHtml, typeset() {} };

const KEY: InjectionKey<BubbleServices> = Symbol('bubble services');

/** Call it in the set-up of a component that has `MdBlock` or `StreamMd` anywhere below it. */
export function provideBubbleServices(services: BubbleServices): void {
  provide(KEY, services);
}

export function useBubbleServices(): BubbleServices {
  return inject(KEY, PLAIN_BUBBLES);
}

import { check, click, hover, pressKey, scroll, selectOption, typeText } from '../input/input.ts';
import type { Call } from './call.ts';

/** The actions that a user would do with mouse and keyboard. They are the same alone and as steps. */
export const INPUTS = {
  click: ({ page, args }) => click(page, args, args),
  type: ({ page, args }) => typeText(page, { ...args, value: args.text || args.value }),
  async fill({ page, args, t }) {
    if (args.fields.length === 0) throw new Error(t('browserTool.needFields'));
    for (const field of args.fields) await typeText(page, field);
  },
  press: ({ page, args }) => pressKey(page, args.key),
  hover: ({ page, args }) => hover(page, args),
  select: ({ page, args }) => selectOption(page, args, args.value),
  check: ({ page, args }) => check(page, args, args.checked),
  scroll: ({ page, args }) => scroll(page, args),
} satisfies Record<string, (call: Call) => Promise<unknown>>;

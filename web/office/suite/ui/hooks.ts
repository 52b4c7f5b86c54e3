import type { ToolkitHooks } from '../contract.ts';

/** What the toolkit asks of the app around it. The app replaces members one by one. */
export const hooks: ToolkitHooks = {
  beforeExec: () => {},
  refocus: () => {},
  commitEdit: () => {},
  ownsText: () => false,
};

import { pushTokens } from '../frame.ts';
import type { FrameWindow } from './pages.ts';

/** The shell's design tokens that the office pages draw with. */
const TOKENS = [
  'accent',
  'accent-contrast',
  'accent-rgb',
  'accent-soft',
  'accent-text',
  'bg-0',
  'bg-hover',
  'bg-input',
  'bg-soft',
  'bg-strong',
  'danger',
  'fg',
  'fg-dim',
  'fg-faint',
  'font',
  'line',
  'line-strong',
  'mask',
  'paper',
  'shadow-1',
  'shadow-2',
  'shadow-3',
  'surface-page',
  'surface-panel',
  'tip-bg',
  'tip-ink',
  'tip-line',
  'warn',
  'warn-rgb',
];

/** Lets an office page look as the shell does around its frame. */
export function syncOfficeTheme(win: FrameWindow, frame: HTMLIFrameElement): void {
  pushTokens(win.document, frame, TOKENS);
  win.dispatchEvent(new Event('mo-look'));
}

export interface GlobalHotkey {
  appId: string;
  winId: string;
  title: string;
  fn: (event: KeyboardEvent) => unknown;
}

/** Signature to the one handler that has it, whichever window has the focus. */
export const globalHotkeys = new Map<string, GlobalHotkey>();

export function clearHotkeysForWin(winId: string): void {
  for (const [signature, hotkey] of globalHotkeys) {
    if (hotkey.winId === winId) globalHotkeys.delete(signature);
  }
}

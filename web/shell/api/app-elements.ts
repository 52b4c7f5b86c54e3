/** The places in a window that belong to its app. */
export interface AppElements {
  root: HTMLElement;
  /** The row below the title bar, which holds the side column, the body and the chat pane. */
  mainRow: HTMLElement;
  modalTarget: HTMLElement;
  sideTarget: HTMLElement | null;
}

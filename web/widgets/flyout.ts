/** A pop-up that opens says so with this event, naming itself as the `source`, and the others close. */
export const FLYOUT_EVENT = 'ostrel-flyout';

declare global {
  interface WindowEventMap {
    [FLYOUT_EVENT]: CustomEvent<unknown>;
  }
}

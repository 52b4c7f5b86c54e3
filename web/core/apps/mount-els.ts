/** Window id to the element, inside the app's shadow root, that the app draws into. The app host keeps it. */
export const appMountEls = new Map<string, HTMLElement>();

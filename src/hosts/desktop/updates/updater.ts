import type { EventEmitter } from 'node:events';

/** An installer as the update feed describes it. Each updater checks what it uses of it. */
export type InstallerRelease = Record<string, unknown>;

export interface UpdateFeedAddress {
  url: string;
  serverType: 'json';
  /** Given on Windows only. */
  release?: InstallerRelease;
}

interface UpdaterEvents {
  /** A newer release is being fetched. */
  'update-available': [];
  'update-not-available': [];
  'update-downloaded': [event: object, notes: string, name: string];
  error: [Error];
}

/** Fetches, verifies and installs a release in a platform's own way. */
export interface DesktopUpdater extends EventEmitter<UpdaterEvents> {
  setFeedURL(feed: UpdateFeedAddress): void;
  /** Returns at once; what comes of it is told by events. */
  checkForUpdates(): void;
  /** Ends the application, or fails by throwing, by rejecting or by its "error" event. */
  quitAndInstall(): unknown;
  dispose?(): void;
}

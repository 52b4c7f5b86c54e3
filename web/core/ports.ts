import type { AccountState } from '../../src/common/protocol/payloads/state.ts';
import type { NoticeOptions } from './records/notice.ts';

/** What the core needs from the layers above it, which it may not import. Boot hands these in. */
export interface CorePorts {
  notify(title: string, body?: string, options?: NoticeOptions): unknown;
  confirm(message: string): Promise<boolean>;
  /** The shell's own app data. */
  osStorage: { set(key: string, value: unknown): Promise<void> };
  applyAccountSnapshot(account: Partial<AccountState>): void;
  /** Draws `store.appearance`. */
  applyAppearance(): void;
  scheduleSaveWindowLayout(): void;
}

let provided: CorePorts | undefined;

export function providePorts(corePorts: CorePorts): void {
  provided = corePorts;
}

export function ports(): CorePorts {
  if (!provided) throw new Error('The shell core was used before startCore');
  return provided;
}

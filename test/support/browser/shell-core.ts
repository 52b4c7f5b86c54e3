// For unit tests of the shell, which have a DOM but neither a server nor the layers above the core.

import { vi } from 'vitest';
import type { AppListEntry } from '../../../src/common/app-list.ts';
import type { EventFrame, EventName, OpFrame } from '../../../src/common/protocol/frames.ts';
import { providePorts } from '../../../web/core/ports.ts';
import { setSocket } from '../../../web/core/socket/client.ts';
import { handleEvent } from '../../../web/core/socket/dispatch.ts';
import { initialState, store } from '../../../web/core/store.ts';

/** Resets the store and returns what the core talks to: spies for its ports, and the far end of its socket. */
export function freshCore() {
  Object.assign(store, initialState());
  const ports = {
    notify: vi.fn(),
    confirm: vi.fn(async () => true),
    osStorage: { set: vi.fn(async () => {}) },
    applyAccountSnapshot: vi.fn(),
    applyAppearance: vi.fn(),
    scheduleSaveWindowLayout: vi.fn(),
  };
  providePorts(ports);

  const sent: OpFrame[] = [];
  const socket = { readyState: WebSocket.OPEN as number, send: (text: string) => void sent.push(JSON.parse(text)) };
  setSocket(socket as WebSocket);

  /** Delivers a frame, with only the fields that matter to the test, and lets its consequences play out. */
  async function receive(e: EventName, fields: object = {}): Promise<void> {
    handleEvent({ e, ...fields } as EventFrame);
    for (let hop = 0; hop < 20; hop++) await Promise.resolve();
  }

  const replyToLast = (e: EventName, fields: object = {}) => receive(e, { reqId: sent.at(-1)?.reqId, ...fields });
  return { ports, socket, sent, receive, replyToLast };
}

export function listedApp(name: string, fields: Partial<AppListEntry> = {}): AppListEntry {
  const plain = { title: name, titleEn: '', icon: '', tags: [], mtime: 1, enabled: true, singleton: false };
  return { name, ...plain, ...fields } as AppListEntry;
}

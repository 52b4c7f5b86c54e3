import { appFor, appUrl } from '../apps.ts';
import { host } from '../host.ts';
import { go } from '../navigation.ts';
import { inStore } from './database.ts';

const KEPT_MS = 24 * 60 * 60 * 1000;

interface Handoff {
  id: string;
  name: string;
  file: Blob;
  time: number;
}

/** Opens a file in the app that its kind belongs to. False when none does. */
export async function handoff(file: File): Promise<boolean> {
  const app = appFor(file.name);
  if (!app) return false;
  if (host.desktop) {
    await host.desktop.newDocument(file, file.name);
    return true;
  }
  const now = Date.now();
  const id = `${now.toString(36)}${Math.random().toString(36).slice(2, 8)}`;
  await inStore('handoff', 'readwrite', (store) => {
    const written = store.put({ id, name: file.name, file, time: now } satisfies Handoff);
    // Files that nobody picked up would stay for good.
    const walk = store.openCursor();
    walk.addEventListener('success', () => {
      const cursor = walk.result;
      if (!cursor) return;
      if (now - (cursor.value as Handoff).time > KEPT_MS) cursor.delete();
      cursor.continue();
    });
    return written;
  });
  await go(appUrl(app, { open: id }));
  return true;
}

/** The file that was handed to this page, which is taken out of the store. */
export async function takeHandoff(id: string): Promise<File | null> {
  try {
    const record = await inStore<Handoff | undefined>('handoff', 'readonly', (store) => store.get(id));
    if (!record?.file) return null;
    await inStore('handoff', 'readwrite', (store) => store.delete(id)).catch((error: unknown) => {
      console.error('handoff:', error);
    });
    return new File([record.file], record.name, { type: record.file.type });
  } catch (error) {
    console.error('handoff:', error);
    return null;
  }
}

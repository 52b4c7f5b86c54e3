import type { Locator } from 'playwright-core';

/** Drops files and folders of this machine onto an element, as a file manager does. */
export async function dropFiles(target: Locator, paths: readonly string[], offset = { x: 40, y: 80 }): Promise<void> {
  const { x = 0, y = 0 } = (await target.boundingBox()) ?? {};
  const session = await target.page().context().newCDPSession(target.page());
  const data = { items: [], files: [...paths], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, x: x + offset.x, y: y + offset.y, data });
  }
  await session.detach();
}

import { effectScope } from 'vue';
import { createImportApi } from '../import/import-api.ts';
import { createWindowState } from '../window/state.ts';
import { createStatus } from '../window/status.ts';
import type { Collected } from '../tree/collect-files.ts';
import { keysAsTexts } from './stand-in-window.ts';
import type { Suite } from './suite.ts';

/**
 * Collects nothing until called, and yields empty files, since just their relative paths matter
 * here.
 */
const picked =
  (...rels: string[]) =>
  (): Collected => ({
    files: rels.map((rel) => ({ rel, read: async () => new File([], rel) })),
    omitted: 0,
  });

/** An import controller whose base answers each file as `answer` says. */
function openImport(answer: (call: Record<string, unknown>) => object) {
  const state = createWindowState();
  state.kbId.value = 'kb';
  const calls: Record<string, unknown>[] = [];
  const notices: unknown[][] = [];
  const statuses: string[] = [];
  const os = {
    upload: async (_: File, path: string) => ({ path }),
    notify: (title: string, body: string, { type }: { type: string }) => void notices.push([title, body, type]),
    // Clearing the status passes null, which is noted as an empty string.
    setStatus: (spec: { title: string } | null) => void statuses.push(spec?.title ?? ''),
    mounts: { has: () => false },
    bus: { on: () => () => {} },
  };
  const inv = async (call: Record<string, unknown>) => {
    calls.push(call);
    return answer(call);
  };
  // The controller is created inside a detached scope, so whatever Vue effects it sets up end with
  // close instead of outliving the case.
  const scope = effectScope(true);
  // A failure is rejected again rather than shown, so an unexpected error isn't mistaken for an
  // ordinary notice.
  const shell = { os, notifyFailure: (error: unknown) => Promise.reject(error) } as never;
  const context = { shell, tr: keysAsTexts, state, api: { inv } as never, status: createStatus(os as never) };
  const importing = scope.run(() => createImportApi({ ...context, refreshTree: async () => {} }));
  if (!importing) throw new Error('The scope is closed');
  return { ...importing, state, calls, notices, statuses, close: () => scope.stop() };
}

const created = { summary: { created: 1 }, results: [] };

export const selfTestImportApi: Suite = async ({ assert }) => {
  await assert.case('import-api', async () => {
    // Pausing, going on and leaving the base, each while a file is under way.
    const window = openImport(({ title }) => {
      if (title === 'a') window.pauseImport();
      if (title === 'b') window.state.kbId.value = 'other';
      return created;
    });
    const done = window.ingestLocalFiles(picked('a.md', 'b.md', 'c.md'));
    // The import isn't awaited yet, since it will stand still when paused. Each turn of the timer
    // lets it go on until file a is counted.
    while (window.importJob.value?.done !== 1) await new Promise((resolve) => setTimeout(resolve));
    assert.deepEqual([window.importJob.value.phase, window.statuses.at(-1)], ['paused', '']);
    // A second import while one is paused must return without sending anything; 'second' is absent
    // from the calls below.
    await window.ingestLocalFiles(picked('second.md'));
    window.resumeImport();
    await done;
    // File b was already under way when the base changed, so it still goes to 'kb'. File c is not
    // sent at all, and no notice of success appears.
    assert.deepEqual(
      window.calls.map(({ title, kb }) => [title, kb]),
      [
        ['a', 'kb'],
        ['b', 'kb'],
      ],
    );
    assert.deepEqual([window.importBusy.value, window.notices], [false, []]);
    window.close();
  });

  await assert.case('import-api 落点', async () => {
    const window = openImport(() => created);
    // The folder's own files go before those in its subfolder, although they were picked later.
    // 'a.md' and 'A.md' differ just in case and would collide on some disks, so the second is
    // stored as 'A-2.md'.
    await window.ingestLocalFiles(picked('pack/sub/b.md', 'pack/a.md', 'pack/A.md'), 'k_laws');
    const places = window.calls.map(({ parent, dirPath, path }) => [
      parent,
      dirPath,
      String(path).replace(/import_\w+/, '*'),
    ]);
    assert.deepEqual(places, [
      ['k_laws', 'pack', 'uploads/*/pack/a.md'],
      ['k_laws', 'pack', 'uploads/*/pack/A-2.md'],
      ['k_laws', 'pack/sub', 'uploads/*/pack/sub/b.md'],
    ]);
    assert.deepEqual(window.notices, [['import', 'importDone · importIndexHint', 'success']]);
    window.close();
  });

  await assert.case('import-api 拒绝时提示原因', async () => {
    const error = 'setup.exe is refused';
    const results = [{ status: 'failed', source: 'setup.exe', error }];
    // When the one file is refused, its own error is the notice, as a warning, in place of a
    // general summary.
    const window = openImport(() => ({ summary: { created: 0, failed: 1 }, results }));
    await window.ingestLocalFiles(picked('setup.exe'));
    assert.deepEqual(window.notices, [['import', error, 'warn']]);
    window.close();
  });
};

/*
 * Connects an app's window to the suite page around it and passes documents to the hooks that the
 * app supplies. `attach` registers those hooks first, then follows the launch request worked out
 * when the module loaded: a desktop program's document, a recent entry or a handed-over file. Each
 * route ends in the app's `open` hook, while failures that are caught here go to `report` or the
 * console. In a browser, a delayed look through the recent files may then offer recovery of
 * drafts.
 */
import { asRecord, asText } from '../../../../src/common/json.ts';
import type { AppHooks, AppId, OpenInfo, TemplateEntry } from '../contract.ts';
import { attachedApp, report, setAttachedApp } from './attached.ts';
import { host } from './host.ts';
import { launchOf } from './launch.ts';
import { refreshWindows } from './navigation.ts';
import { type DraftFile, isBound } from './recent/autosave.ts';
import { takeHandoff } from './recent/handoff.ts';
import { recent } from './recent/recent.ts';

const GONE = 'That file is no longer available here. Open it again from your computer.';
const RECOVERY_DELAY_MS = 700;

export const launch = launchOf(new URLSearchParams(globalThis.location?.search ?? ''), host.desktop !== null);

/** An app joins the suite once it has built its window. Settles when the file that it was started for is open. */
export async function attach(app: AppId, hooks: AppHooks = {}): Promise<void> {
  // Has to come first: `openRecent`, `report` and the recovery offer all find the hooks through
  // this registration.
  setAttachedApp({ app, hooks });
  if (host.desktop) void refreshWindows();
  else recent.refresh();
  // A launch with `new` opens nothing here, and its query stays in the address.
  if (launch && !('new' in launch)) {
    // A reload is not to open the same thing once more over what the user did since.
    history.replaceState(null, '', location.pathname);
    await openLaunched(hooks);
  }
  if (!host.desktop) setTimeout(() => void offerRecovery(app), RECOVERY_DELAY_MS);
}

async function openLaunched(hooks: AppHooks): Promise<void> {
  if (!launch) return;
  if ('doc' in launch) await openHostDocument(hooks);
  else if ('recent' in launch) await openRecent(launch.recent, { draft: launch.draft });
  else if ('open' in launch) {
    const file = await takeHandoff(launch.open);
    if (file) await hooks.open?.(file, {});
    else report(GONE);
  }
}

async function openHostDocument(hooks: AppHooks): Promise<void> {
  try {
    const found = await host.desktop?.document();
    if (!found) return;
    const { bound, readOnly, name, draft, saved, lossState } = found.info;
    // Set before the hook runs, so code that `open` calls already sees this document's state.
    // Flags must be exactly true; an absent one counts as false.
    host.file = { bound: bound === true, readOnly: readOnly === true, name: asText(name) };
    const info: OpenInfo = { draft: draft === true, name: asText(name), saved: saved === true, lossState };
    // `made` is derived: with neither `saved` nor `draft` set it is true, and either one makes it
    // false.
    await hooks.open?.(found.file, { ...info, made: !info.saved && !info.draft });
  } catch (error) {
    report(error);
  }
}

async function offerRecovery(app: AppId): Promise<void> {
  try {
    const entries = await recent.list();
    // A draft counts only if it belongs to this app and its key is not bound.
    if (entries.some((entry) => entry.app === app && entry.draft && !isBound(entry.key))) {
      attachedApp()?.hooks.showRecovery?.();
    }
  } catch {
    // Without the database there are no drafts to offer.
  }
}

/** Opens an entry of the files used lately, or its unsaved version. */
export async function openRecent(key: string, options: { draft?: boolean } = {}): Promise<void> {
  if (host.desktop) {
    await host.desktop.showRecent().catch(report);
    return;
  }
  // A failed lookup ends like a missing entry: the user gets the `GONE` message and the cause goes
  // to the console.
  const entry = await recent.get(key).catch((error: unknown) => {
    console.error('recent files:', error);
    return undefined;
  });
  const draft = options.draft ? entry?.draft : null;
  // Without a requested draft, or if the draft has no file, the entry's own file is opened.
  const content = draft?.file ?? entry?.file;
  if (!entry || !content) {
    report(GONE);
    return;
  }
  const name = draft?.name ?? entry.name;
  // A File's name cannot be changed, so content that is a plain Blob or has another name is
  // wrapped anew.
  const file: DraftFile =
    content instanceof File && content.name === name ? content : new File([content], name, { type: content.type });
  if (draft) file.moDraft = key;
  // `name` is the entry's, even where the draft's file carries another.
  await attachedApp()?.hooks.open?.(file, {
    draft: Boolean(draft),
    name: entry.name,
    saved: Boolean(entry.file),
    ...(draft && { lossState: draft.lossState }),
  });
}

export function templates(): TemplateEntry[] {
  return attachedApp()?.hooks.templates?.() ?? [];
}

/** The templates that lie beside the pages, by app. */
export async function shippedTemplates(app: AppId): Promise<TemplateEntry[]> {
  try {
    const response = await fetch(new URL('../common/templates.json', document.baseURI));
    const list = asRecord(await response.json())[app];
    return Array.isArray(list) ? (list as TemplateEntry[]) : [];
  } catch (error) {
    console.error('templates:', error);
    return [];
  }
}

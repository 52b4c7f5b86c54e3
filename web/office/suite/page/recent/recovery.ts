/*
 * Shows the entries of the recent list as menu rows, as links in a pane and as a recovery pane for
 * entries with a draft. In a browser all three read recent.forApp() and open an entry through
 * openRecent. When host.desktop is set, they offer a single entry instead, which has the desktop
 * program show its own list. The two views that stay in the page are redrawn through follow, while
 * the menu rows are worked out afresh at each call.
 */
import type { MenuItem } from '../../contract.ts';
import { clear, h } from '../../core/dom.ts';
import { APP_NAME } from '../../core/page-identity.ts';
import { paneLink as link } from '../../ui/task-panes.ts';
import { openRecent } from '../attach.ts';
import { attachedApp, report } from '../attached.ts';
import { host } from '../host.ts';
import { i18n, t } from '../i18n.ts';
import { isBound } from './autosave.ts';
import { onRecentChange, recent, type RecentEntry } from './recent.ts';

const showHostRecent = () => {
  host.desktop?.showRecent().catch(report);
};

/**
 * Passes on only whether a draft exists, not the draft itself.
 */
const open = ({ key, draft }: RecentEntry) => {
  void openRecent(key, { draft: Boolean(draft) });
};

/** The files used lately, as rows of the File menu. */
export function recentMenuItems(n = 4): MenuItem[] {
  if (host.desktop) return [{ label: 'Recent &Files...', run: showHostRecent }];
  return recent
    .forApp()
    .slice(0, n)
    .map((entry, i) => {
      // In a label an ampersand marks the access key, so one in a name is doubled: "R&D.docx" as
      // the first row becomes "&1 R&&D.docx".
      const name = entry.name.replaceAll('&', '&&');
      const label = `&${i + 1} ${entry.draft ? t('{0} (unsaved changes)', name) : name}`;
      return { label, raw: true, run: () => open(entry) };
    });
}

/** Keeps the element's content in step with the list, for as long as the element is in the page. */
function follow(element: HTMLElement, draw: () => void): void {
  // The first draw comes before the caller has put the element in the page. Being disconnected
  // therefore ends the subscription only after an earlier change has found the element connected.
  let wasShown = false;
  const stop = onRecentChange(
    () => {
      wasShown ||= element.isConnected;
      if (wasShown && !element.isConnected) stop();
      else draw();
    },
    { cacheOnly: true },
  );
  draw();
}

/** The same as links in a pane. */
export function recentLinks(n = 4): HTMLElement {
  const element = h('div', { class: 'mo-recent' });
  if (host.desktop) {
    element.append(link('open', t('Recent Files...'), showHostRecent));
    return element;
  }
  follow(element, () => {
    const links = recent
      .forApp()
      .slice(0, n)
      .map((entry) => {
        const { name, draft } = entry;
        // Without a draft the plain name serves as both text and tip. With one, the tip also
        // carries the draft's full date and time.
        if (!draft) return link('open', name, () => open(entry), name);
        const since = new Date(draft.time).toLocaleString(i18n.dates);
        const tip = t('{0} — unsaved changes from {1}', name, since);
        return link('save', t('{0} (unsaved)', name), () => open(entry), tip);
      });
    element.replaceChildren(...links);
  });
  return element;
}

/**
 * Gives the time for today and month with day for anything else. Calendar days count, not hours:
 * at 00:10, a draft from 23:50 is shown by its date.
 */
function when(time: number): string {
  const date = new Date(time);
  const isToday = date.toDateString() === new Date().toDateString();
  const form = isToday
    ? ({ hour: '2-digit', minute: '2-digit' } as const)
    : ({ month: 'short', day: 'numeric' } as const);
  return date.toLocaleString(i18n.dates, form);
}

/**
 * Builds the text from the inside out: the time goes into the sentence about unsaved changes, and
 * that goes into the one saying where the document is open. This window wins over another one when
 * both hold.
 */
function stateOf({ key, file, saved, draft, here, open: elsewhere }: RecentEntry): string {
  const text = file || saved ? 'Unsaved changes from {0}' : 'Unsaved changes from {0} (never saved)';
  // The zero only satisfies the type, since recoveryPane passes on entries with a draft alone.
  const since = t(text, when(draft?.time ?? 0));
  if (here || isBound(key)) return t('{0} — open in this window', since);
  return elsewhere ? t('{0} — open in another window', since) : since;
}

/** Offers the unsaved versions that a crash has left. */
export function recoveryPane(container: HTMLElement): void {
  clear(container);
  if (host.desktop) {
    const text =
      'Unsaved changes are kept for each document in Recent Files, in the Start Center: open them from there, or discard them.';
    container.append(h('p', { class: 'tp-note' }, text), link('open', t('Recent Files...'), showHostRecent));
    return;
  }
  const intro =
    '{0} kept the unsaved changes of these documents. Open the ones you want to keep and save them; discard the rest.';
  const list = h('div', { class: 'mo-recovery' });
  const note = h('p', { class: 'tp-note', translate: 'no' }, t(intro, attachedApp() ? APP_NAME : 'Mellori'));
  container.append(h('section', { class: 'tp-sec' }, note), list);
  follow(list, () => {
    const drafts = recent.forApp().filter((entry) => entry.draft);
    const sections = drafts.map((entry) => recoverySection(entry));
    list.replaceChildren(
      ...(sections.length > 0
        ? sections
        : [h('section', { class: 'tp-sec' }, h('p', { class: 'tp-note' }, 'No unsaved versions are waiting.'))]),
    );
  });
  // Comes last, when the listener is in place, so that a change it brings up can redraw the list.
  recent.refresh();
}

/**
 * Neither link touches the section. It goes away when a later redraw finds the entry without its
 * draft.
 */
function recoverySection(entry: RecentEntry): HTMLElement {
  return h(
    'section',
    { class: 'tp-sec' },
    h('div', { class: 'tp-h', translate: 'no' }, entry.name),
    h('p', { class: 'tp-note', translate: 'no' }, stateOf(entry)),
    link('open', t('Open the unsaved version'), () => void openRecent(entry.key, { draft: true })),
    link('delete', t('Discard the changes'), () => void recent.discardDraft(entry.key).catch(report)),
  );
}

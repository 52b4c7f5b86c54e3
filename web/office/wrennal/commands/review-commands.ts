/*
 * Registers the commands for tracked changes, the reviewer's name and the word count. Moving
 * between changes and settling them both rely on nextRevision, and a found change is shown by
 * selecting it. Settling one change goes through editor.edit, while settling all of them, or
 * switching tracking on or off, commits a new document straight to the file's history.
 */
import { h } from '../../suite/core/dom.ts';
import { t } from '../../suite/page/i18n.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { msg } from '../../suite/ui/message.ts';
import { prompt } from '../../suite/ui/prompts.ts';
import type { Editor } from '../edit/editor.ts';
import { nextRevision, revisionAt, settleAll, settleSelection, type Verdict } from '../edit/review.ts';
import { reviewer } from '../edit/reviewer.ts';
import { changeSettings } from '../edit/sections.ts';
import { ordered } from '../edit/spans.ts';
import { caretAt } from '../edit/text-changes.ts';
import { paragraphsIn } from '../model/places.ts';
import { statsOf } from '../model/text.ts';

export function addReviewCommands(editor: Editor): void {
  const enabled = () => !editor.readOnly;
  cmd('trackChanges', {
    label: '&Track Changes',
    icon: 'trackChanges',
    key: 'Ctrl+Shift+E',
    enabled,
    checked: () => editor.doc.settings.trackChanges === true,
    run: () => {
      // Tracking is a setting of the document, so switching it is committed to the history like
      // any other change.
      const doc = changeSettings(editor.doc, { trackChanges: !editor.doc.settings.trackChanges });
      editor.file.history.commit({ label: 'Track Changes', doc, selection: editor.selection });
    },
  });
  // Selects the nearest change in a direction and tells whether there was one. Going forward, the
  // search leaves from the second end of the selection, going back from the first; without a
  // selection it gets null.
  const go = (direction: 1 | -1) => {
    const ends = editor.ends();
    const found = nextRevision(editor.doc, ends ? ends[direction > 0 ? 1 : 0] : null, direction);
    if (found) editor.select(found, { reveals: true });
    else void msg('The document has no tracked changes.');
    return found !== null;
  };
  cmd('nextChange', { label: '&Next Change', icon: 'nextChange', run: () => go(1) });
  cmd('prevChange', { label: '&Previous Change', icon: 'prevChange', run: () => go(-1) });
  for (const [id, verdict, label, icon] of [
    ['acceptChange', 'accept', '&Accept Change', 'accept'],
    ['rejectChange', 'reject', '&Reject Change', 'reject'],
  ] as const) {
    cmd(id, { label, icon, enabled, run: () => settle(editor, verdict, label, go) });
  }
  for (const [id, verdict, label] of [
    ['acceptAll', 'accept', 'Accept All &Changes'],
    ['rejectAll', 'reject', 'Re&ject All Changes'],
  ] as const) {
    const run = () => {
      const doc = settleAll(editor.doc, verdict);
      // The old selection may point at text that settling has removed, so it is fitted to the new
      // document.
      editor.file.history.commit({ label: label.replace('&', ''), doc, selection: editor.clamped(doc) });
    };
    cmd(id, { label, enabled, run });
  }
  cmd('reviewerName', {
    label: 'Reviewer &Name...',
    run: async () => {
      const name = await prompt('Your name in tracked changes:', reviewer.name, 'Reviewer Name');
      // Null means that the prompt was cancelled, and the name stays as it was.
      if (name !== null) reviewer.name = name;
    },
  });
  cmd('wordCount', { label: '&Word Count...', icon: 'wordCount', run: () => showCounts(editor) });
}

/** Settles what is selected, or the change at the caret, and goes on to the next. */
function settle(editor: Editor, verdict: Verdict, label: string, go: (direction: 1 | -1) => boolean): void {
  const ends = editor.ends();
  const at = ends?.[0];
  if (editor.collapsed()) {
    const here = at && revisionAt(editor.doc, at);
    // With the caret outside any change nothing is settled: the command only moves to the next
    // change, so that it can be seen before it is accepted or rejected.
    if (!here) {
      go(1);
      return;
    }
    // Selecting the change under the caret lets the edit below treat both cases alike, as it
    // settles whatever is selected.
    editor.select(here);
  }
  editor.edit(label.replace('&', ''), (doc, selection) => {
    const settled = settleSelection(doc, selection, verdict);
    const [from] = ordered(doc, selection);
    // If the selection cannot be fitted to the settled document, the caret goes to where the
    // selection began.
    return { doc: settled, selection: editor.clamped(settled) ?? caretAt(from) };
  });
  // The ends are read again because the edit has replaced the document and the selection. Unlike
  // go, this search shows no message when no change is left.
  const [from] = editor.ends() ?? [];
  const next = from && nextRevision(editor.doc, from, 1);
  if (next) editor.select(next, { reveals: true });
}

function showCounts(editor: Editor): void {
  // Null stands for the whole document, whose paragraphs are then gathered with the boxes option.
  // Otherwise whole paragraphs are counted, even if only part of one is selected; the number of
  // pages is that of the whole document in both cases.
  const chosen = editor.collapsed() ? null : editor.spans().map(({ p }) => p);
  const stats = statsOf(chosen ?? Array.from(paragraphsIn(editor.doc.main.blocks, { boxes: true })));
  const rows: [string, number][] = [
    ['Pages', editor.view.pages.length],
    ['Words', stats.words],
    ['Characters (no spaces)', stats.charsNoSp],
    ['Characters (with spaces)', stats.chars],
    ['Paragraphs', stats.paras],
  ];
  dialog({
    title: chosen ? t('Word Count: selected paragraphs') : 'Word Count',
    width: 300,
    body: h(
      'table',
      { class: 'counts' },
      rows.map(([label, count]) =>
        h('tr', null, h('td', null, label), h('td', { translate: 'no' }, count.toLocaleString())),
      ),
    ),
    buttons: [{ label: 'Close', cancel: true, primary: true }],
  });
}

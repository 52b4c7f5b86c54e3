/*
 * Connects the suite's find dialog and a slide number prompt to the slides. Find and Replace open
 * the same dialog on the same finder and differ only in the flag they pass.
 */
import { clamp } from '../../../../src/common/clamp.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { type Finding, openFind } from '../../suite/ui/find-dialog.ts';
import { prompt } from '../../suite/ui/prompts.ts';
import type { Finder } from '../slide/finder.ts';
import type { SlideEditor } from '../slide/slide-editor.ts';

/** The page's own search. An embedding page puts its find bar in the place of these commands. */
export function addFindCommands(finder: Finder, editor: SlideEditor): void {
  const finding: Finding = {
    next: (search) => finder.findNext(search),
    replace: (search) => finder.findReplaceOne(search),
    replaceAll: (search) => finder.findReplaceAll(search),
  };
  cmd('find', { label: '&Find...', icon: 'find', key: 'Ctrl+F', run: () => openFind(finding, false) });
  cmd('replace', { label: 'R&eplace...', icon: 'replace', key: 'Ctrl+H', run: () => openFind(finding, true) });
  cmd('goTo', {
    label: '&Go to Slide...',
    run: async () => {
      // A cancelled prompt and words without a number both end as NaN, which is skipped below, as
      // is 0.
      const number = Number.parseInt((await prompt('Slide number:', String(editor.idx + 1), 'Go to Slide')) ?? '', 10);
      // People count slides from 1 and the editor from 0: 12 goes to index 11, and -3 is raised to
      // 1 and goes to index 0.
      if (number) editor.goto(clamp(number, 1, Number.MAX_SAFE_INTEGER) - 1);
    },
  });
}

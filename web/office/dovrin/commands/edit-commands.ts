/*
 * Offers undo and redo, each naming the step it would act on and disabled when there is none or
 * the presentation is read-only.
 */
import { cmd } from '../../suite/ui/commands.ts';
import { stripAmp } from '../../suite/ui/labels.ts';
import { t } from '../../suite/page/i18n.ts';
import type { Presentation } from '../model/presentation.ts';

export function addHistoryCommands(presentation: Presentation): void {
  const named = (verb: string, steps: readonly { label: string }[]) => {
    const last = steps.at(-1);
    return last ? `${t(verb)} ${stripAmp(last.label)}` : verb;
  };
  cmd('undo', {
    // This must stay a getter, as a plain value would keep the name from when the commands were
    // added. With no step left, the bare verb is the label.
    get label() {
      return named('&Undo', presentation.undoable);
    },
    icon: 'undo',
    key: 'Ctrl+Z',
    enabled: () => !presentation.readOnly && presentation.undoable.length > 0,
    run: () => presentation.undo(),
  });
  cmd('redo', {
    get label() {
      return named('&Redo', presentation.redoable);
    },
    icon: 'redo',
    key: 'Ctrl+Y',
    enabled: () => !presentation.readOnly && presentation.redoable.length > 0,
    run: () => presentation.redo(),
  });
}

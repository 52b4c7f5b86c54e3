/*
 * Sends each editing command to slides, text or objects, by asking at the moment of use whether
 * the slides pane or a text field has the focus. Cut and copy take two steps: the command makes
 * the browser fire its clipboard event, and the listeners on the document fill that event with
 * data. A keystroke that the browser handles itself ends in the same listeners. Paste has two ways
 * in, since the command reads the system's clipboard while the event brings its data along.
 */
import { pickFiles } from '../../suite/files/pick.ts';
import { pickClipArt } from '../../suite/picture/clip-art-dialog.ts';
import { deleteObjects } from '../../suite/drawing/edit/arrange.ts';
import { cmd, exec } from '../../suite/ui/commands.ts';
import type { ObjectClipboard } from '../slide/clipboard.ts';
import type { SlideEditor } from '../slide/slide-editor.ts';
import type { SlideCopy } from './slide-commands.ts';
import type { SlidesPane } from '../slide/slides-pane.ts';

/** Tells whose slides the system's clipboard stands for. */
const SLIDES_TYPE = 'application/x-mellori-slides';

/** Cut, copy and paste act on slides, objects or text, whichever has the keyboard. */
export function addClipboardCommands(clipboard: ObjectClipboard, editor: SlideEditor, pane: SlidesPane): void {
  const hasObjects = () => editor.objects.ids.size > 0;
  const inText = () => isTextField(document.activeElement);
  const chosen = () => pane.hasFocus || hasObjects() || inText();

  // The browser's own event carries the data, so the commands raise it.
  cmd('cut', { label: 'Cu&t', icon: 'cut', key: 'Ctrl+X', enabled: chosen, run: () => document.execCommand('cut') });
  cmd('copy', {
    label: '&Copy',
    icon: 'copy',
    key: 'Ctrl+C',
    enabled: chosen,
    run: () => document.execCommand('copy'),
  });
  cmd('paste', {
    label: '&Paste',
    icon: 'paste',
    key: 'Ctrl+V',
    // Unlike cut and copy, this doesn't raise the browser's event. In a text field it inserts the
    // clipboard's plain text, so formatting doesn't come along.
    run: async () => {
      if (pane.hasFocus) exec('pasteSlide');
      else if (inText()) document.execCommand('insertText', false, await navigator.clipboard.readText());
      else await clipboard.pasteFromSystem();
    },
  });
  cmd('duplicate', {
    label: 'D&uplicate',
    icon: 'duplicate',
    key: 'Ctrl+D',
    enabled: () => pane.hasFocus || hasObjects(),
    run: () => {
      if (pane.hasFocus) exec('duplicateSlide');
      else clipboard.duplicate();
    },
  });
  cmd('delete', {
    label: 'De&lete',
    icon: 'delete',
    key: 'Del',
    enabled: () => pane.hasFocus || hasObjects(),
    run: () => {
      if (pane.hasFocus) exec('deleteSlide');
      else editor.objects.commit('Delete', deleteObjects(editor.list, editor.objects.ids));
    },
  });
  cmd('selectAll', {
    label: 'Select A&ll',
    icon: 'selectAll',
    key: 'Ctrl+A',
    run: () => {
      // Hidden objects are left out, so that a command that follows doesn't act on something the
      // user can't see.
      if (pane.hasFocus) pane.chooseAll();
      else if (inText()) document.execCommand('selectAll');
      else editor.objects.select(editor.list.filter(({ hidden }) => !hidden).map(({ id }) => id));
    },
  });
  cmd('insertPicture', {
    label: '&Picture...',
    icon: 'picture',
    run: async () => clipboard.insertPictures(await pickFiles('image/*', true)),
  });
  cmd('insertClipArt', {
    label: 'Clip &Art...',
    icon: 'clipart',
    run: async () => clipboard.insertPictures(await pickClipArt()),
  });

  cmd('insertTextBox', {
    label: 'Te&xt Box',
    icon: 'textbox',
    checked: () => editor.tool?.kind === 'textBox',
    run: () => editor.setTool({ kind: 'textBox' }),
  });

  for (const type of ['cut', 'copy'] as const) {
    document.addEventListener(type, (event) => {
      // Leaving before preventDefault lets the browser cut or copy the text itself.
      if (inText() || !event.clipboardData) return;
      if (pane.hasFocus) {
        const copied = exec(`${type}Slide`) as SlideCopy | undefined;
        if (!copied) return;
        // Only a token goes out under the private type, and the paste listener hands it back to
        // pasteSlide. The plain text is there for other programs.
        event.clipboardData.setData(SLIDES_TYPE, copied.token);
        event.clipboardData.setData('text/plain', copied.text);
      } else if (!clipboard[type](event.clipboardData)) return;
      // Without this the browser drops what was set on the event and writes its own selection to
      // the clipboard. It is reached only once something was copied.
      event.preventDefault();
    });
  }
  document.addEventListener('paste', (event) => {
    // While a dialog is open, a paste belongs to the dialog and not to the slide beneath it.
    if (inText() || !event.clipboardData || document.querySelector('.dlg-overlay')) return;
    event.preventDefault();
    if (pane.hasFocus) exec('pasteSlide', event.clipboardData.getData(SLIDES_TYPE));
    else void clipboard.paste(event.clipboardData);
  });
}

/**
 * A focused drop-down list counts as text too, so Delete or Ctrl+A in it doesn't reach for objects
 * by way of these checks.
 */
const isTextField = (element: Element | null): boolean =>
  element instanceof HTMLElement && (element.isContentEditable || element.matches('input,textarea,select'));

/*
 * Ties a text field to the notes of the current slide. Typing is written into the deck at once,
 * and each change of deck or focus brings the field back in line with it, so the field's own edits
 * come round to `show` too.
 */
import { h } from '../../suite/core/dom.ts';
import { changeSlide } from '../model/changes.ts';
import { notesText, withNotesText } from '../model/notes.ts';
import type { Presentation } from '../model/presentation.ts';

/** What the speaker wants to say, below the slide. */
export class NotesPane {
  readonly field = h('textarea', {
    class: 'notes-text',
    placeholder: 'Click to add notes',
    'aria-label': 'Notes',
    spellcheck: 'false',
  });
  private readonly presentation: Presentation;

  constructor(element: HTMLElement, presentation: Presentation) {
    this.presentation = presentation;
    element.append(this.field);
    this.field.addEventListener('beforeinput', (event) => presentation.readOnly && event.preventDefault());
    this.field.addEventListener('input', () => this.keep());
    // Ends the run of joined changes, so that typing after a return to the field is undone
    // separately.
    this.field.addEventListener('blur', () => presentation.pause());
    presentation.onChange(() => this.show());
    presentation.onFocus(() => this.show());
    this.show();
  }

  private show(): void {
    const { slide } = this.presentation;
    const text = notesText(slide?.notes() ?? null);
    this.field.disabled = slide === undefined;
    // Setting a text that is there already would take the caret to its end.
    if (this.field.value !== text) this.field.value = text;
  }

  private keep(): void {
    const { slide } = this.presentation;
    if (!slide) return;
    const page = withNotesText(slide.notes(), this.field.value);
    // Changes with the same key join into one step; the slide's key keeps the notes of two slides
    // apart.
    const change = { joins: `notes:${slide.key}` };
    this.presentation.change(
      'Notes',
      (deck) => changeSlide(deck, slide.key, (old) => ({ ...old, notes: () => page })),
      change,
    );
  }
}

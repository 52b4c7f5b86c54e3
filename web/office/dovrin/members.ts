/*
 * Gives the embedding page its view of the presentation and a way to work the text editor. Slides,
 * shapes and texts are translated into small records with short member names, made on demand from
 * the current deck. The history and text members mostly pass calls on to the presentation and the
 * editor, so those keep the state.
 */
import type { DovrinPage, SlideShape, SlideText } from '../suite/contract/dovrin.ts';
import type { DrawingObject, TextBody } from '../suite/drawing/model.ts';
import type { TextSelection } from '../suite/drawing/text/changes.ts';
import type { Slide } from './model/deck.ts';
import type { Presentation } from './model/presentation.ts';
import type { SlideEditor } from './slide/slide-editor.ts';
import type { TextFormat } from './slide/text-format.ts';

/** The presentation in the records that the embedding page reads. It is looked at through them, never changed. */

const textView = ({ paragraphs }: TextBody): SlideText => ({
  ps: paragraphs.map(({ runs }) => ({
    rs: runs.map(({ text, field }) => ({ t: text, ...(field !== undefined && { fld: field }) })),
  })),
});

interface ShapeView extends SlideShape {
  /** The members of a group. */
  shapes?: ShapeView[];
}

/**
 * Groups are translated recursively. A shape without text has no tx, a table gives the text of
 * each cell by rows, and other kinds show only their id.
 */
function shapeView(object: DrawingObject): ShapeView {
  const { id } = object;
  if (object.kind === 'group') return { id, shapes: object.items.map(shapeView) };
  if (object.kind === 'shape') return { id, ...(object.text && { tx: textView(object.text) }) };
  if (object.kind !== 'table') return { id };
  return {
    id,
    tbl: { rows: object.table.rows.map(({ cells }) => ({ cells: cells.map(({ text }) => ({ tx: textView(text) })) })) },
  };
}

/**
 * Keyed by the content function, which an edit of the slide's sheet replaces. So a view never goes
 * stale, and it can be collected along with its function.
 */
const views = new WeakMap<Slide['content'], { shapes: ShapeView[] }>();

/** A slide's view is made when somebody reads its shapes. */
const slideView = ({ content }: Slide) => ({
  get shapes(): ShapeView[] {
    const known = views.get(content) ?? { shapes: content().objects.map(shapeView) };
    views.set(content, known);
    return known.shapes;
  },
});

/**
 * Visits a group before its members, at any depth.
 */
function walk(shapes: readonly ShapeView[], visit: (shape: SlideShape) => void): void {
  for (const shape of shapes) {
    visit(shape);
    if (shape.shapes) walk(shape.shapes, visit);
  }
}

export type DocumentMembers = Pick<DovrinPage, 'hist' | 'model' | 'pres' | 'te' | 'txt' | 'fmt'>;

export function documentMembers(presentation: Presentation, editor: SlideEditor, format: TextFormat): DocumentMembers {
  const { text } = editor;
  return {
    hist: {
      get dirty() {
        return presentation.dirty;
      },
      set dirty(isDirty: boolean) {
        presentation.dirty = isDirty;
      },
      push: (label) => presentation.push(label),
      undo: presentation.undoable,
    },
    model: { walk },
    pres: {
      // Getters look at the deck on each read, so a page that keeps this object still sees the
      // state after an edit or undo.
      get slides() {
        return presentation.deck.slides.map(slideView);
      },
      get W() {
        return presentation.deck.size.w;
      },
      get H() {
        return presentation.deck.size.h;
      },
    },
    te: {
      active: () => text.active(),
      begin: (id, { cell, sel } = {}) => editor.editText(id, null, { cell: cell ?? null, ...(sel && { sel }) }),
      end: () => editor.endText(),
      target: () => {
        const target = text.target();
        // Without a target the empty value is passed on; otherwise the view of object and text is
        // added to what the editor gives.
        return target && { ...target, sh: shapeView(target.object), tx: textView(target.text) };
      },
      getSel: (root?: Element | null): TextSelection | null => text.getSel(root ?? undefined),
      get state() {
        const { root, cell } = text.state;
        // The cell is copied, so that a page writing into the pair doesn't move the editor's own.
        return { root, cell: cell && ([...cell] as [number, number]) };
      },
      selectedText: () => text.selectedText(),
      insertText: (inserted) => text.insertText(inserted),
      rewordText: (wording) => text.rewordText(wording),
      sync: () => text.sync(),
      rerender: (selection?: TextSelection | null) => text.rerender(selection ?? null),
    } as DovrinPage['te'],
    txt: { paraText: ({ rs }) => rs.map(({ t }) => t).join('') },
    fmt: { state: () => format.state() },
  };
}

/*
 * Reads and changes the look of text through the slide editor, in two modes. While text is being
 * edited, the editor's text part answers for the selection in it; otherwise all text of the
 * selected objects is walked through. Reading lays a text's own properties over the styles it
 * inherits, and shared() boils the results down to what they have in common. Changes made to whole
 * objects are committed together under one label.
 */
import type { DrawingObject, ParagraphProps, RunProps } from '../../suite/drawing/model.ts';
import { changeObjects } from '../../suite/drawing/edit/records.ts';
import { cellTextStyles } from '../../suite/drawing/paint/table.ts';
import { fontName } from '../../suite/drawing/paint/text.ts';
import { objectTextStyles, type TextStyles } from '../../suite/drawing/paint/text-look.ts';
import { formatParagraphs, formatText, selectedRuns, wholeText } from '../../suite/drawing/text/changes.ts';
import { changeTexts, textsOf } from '../model/text-places.ts';
import type { SlideEditor } from './slide-editor.ts';

export interface TextLook {
  run: RunProps;
  paragraph: ParagraphProps;
}

/** How the chosen text looks, and how it is changed: what is selected in it, or all text of the selected objects. */
export class TextFormat {
  private readonly editor: SlideEditor;

  constructor(editor: SlideEditor) {
    this.editor = editor;
  }

  /** Whether there is anything to format. */
  get isUsable(): boolean {
    // Taking one step is enough to learn whether the selected objects hold any text.
    return this.editor.text.active() || !textsOf(this.editor.objects.selection).next().done;
  }

  /** The looks of all chosen text, one for each stretch of it. */
  looks(): TextLook[] {
    const { text, objects } = this.editor;
    const target = text.target();
    const selection = text.getSel();
    if (target && selection) {
      const styles = this.stylesOf(target.object, target.cell);
      const runs = text.looks();
      const paragraphs = target.text.paragraphs.slice(selection.p0, selection.p1 + 1);
      const levels = paragraphs.map(({ props }) => ({ ...styles(props.level ?? 0).paragraph, ...props }));
      return runs.map((run, i) => ({ run, paragraph: levels[Math.min(i, levels.length - 1)] ?? {} }));
    }
    return objects.selection.flatMap((object) =>
      [...textsOf([object])].flatMap(({ text: { paragraphs }, cell }) => {
        const styles = this.stylesOf(object, cell);
        // Each stretch is joined with the styles for its paragraph's level, 0 if none is set. Own
        // properties are spread last and so win over inherited ones.
        return selectedRuns(paragraphs, wholeText(paragraphs)).map(({ props, p }): TextLook => {
          const own = paragraphs[p]?.props ?? {};
          const { paragraph, run } = styles(own.level ?? 0);
          return { run: { ...run, ...props }, paragraph: { ...paragraph, ...own } };
        });
      }),
    );
  }

  /** Font and size of the chosen text, as far as all of it shares them. */
  state(): { font?: string; sz?: number } {
    const { theme } = this.editor.view.surroundings;
    // Compares the names that fontName() gives with the theme, not the raw font values of the
    // runs.
    const font = this.shared(({ run }) => fontName(run.font, theme));
    const sz = this.shared(({ run }) => run.sz);
    return { ...(font && { font }), ...(sz && { sz }) };
  }

  /** A property that all chosen text shares. */
  shared<T>(read: (look: TextLook) => T): T | undefined {
    // Values are compared as JSON, so separate objects with the same content count as equal. Sizes
    // 18 and 24 give undefined, and so does an empty choice.
    const [first, ...others] = this.looks().map(read);
    return others.every((value) => JSON.stringify(value) === JSON.stringify(first)) ? first : undefined;
  }

  format(label: string, change: Partial<RunProps>): void {
    // Comes before active() is asked, since the answer picks the branch: the selection in the
    // text, or all text of the selected objects.
    this.editor.returnToText();
    if (this.editor.text.active()) this.editor.text.format(change, label);
    else this.changeAll(label, (paragraphs) => formatText(paragraphs, wholeText(paragraphs), change));
  }

  formatParagraphs(label: string, change: (props: ParagraphProps) => Partial<ParagraphProps>): void {
    this.editor.returnToText();
    if (this.editor.text.active()) this.editor.text.formatParagraphs(change, label);
    else this.changeAll(label, (paragraphs) => formatParagraphs(paragraphs, wholeText(paragraphs), change));
  }

  private changeAll(
    label: string,
    change: (paragraphs: Parameters<typeof formatText>[0]) => ReturnType<typeof formatText>,
  ): void {
    const { objects, list } = this.editor;
    const changed = changeObjects(list, objects.ids, (object) =>
      changeTexts(object, (text) => ({ ...text, paragraphs: change(text.paragraphs) })),
    );
    objects.commit(label, changed);
  }

  /**
   * Gives a function from paragraph level to styles. Text in a table cell takes the cell's styles,
   * any other text those of its object.
   */
  private stylesOf(object: DrawingObject, cell: readonly [number, number] | null | undefined): TextStyles {
    const { surroundings } = this.editor.view;
    if (object.kind === 'table' && cell) return cellTextStyles(object, ...cell, surroundings, object);
    return objectTextStyles(object, surroundings);
  }
}

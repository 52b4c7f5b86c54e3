/*
 * Handles the keys that move the caret, along with Tab and Escape, on `keydown`. Each key becomes
 * a new place in the text, found from the document for letters and words or from the drawn page
 * for lines and pages, and `go` selects it. Steps between lines and pages also remember a place
 * across, which holds until the caret is somewhere else. A key that isn't handled is left to the
 * browser and to other listeners.
 */
import { isComposing } from '../../../widgets/composing.ts';
import { exec } from '../../suite/ui/commands.ts';
import { menuOpen } from '../../suite/ui/menus.ts';
import { isMac } from '../../suite/core/platform.ts';
import { cascadeOf } from '../model/cascade.ts';
import type { Point } from '../model/places.ts';
import type { Editor } from './editor.ts';
import { lineEnd, lineStep } from './lines.ts';
import { endOfText, neighbour, step } from './moves.ts';
import { tableAround } from './spans.ts';
import type { Typing } from './typing.ts';

/** Moves the caret by the keyboard. Going from line to line, it keeps to the place across where it began. */
export class CaretKeys {
  private readonly editor: Editor;
  private readonly typing: Typing;
  private readonly pointAt: (place: Pick<MouseEvent, 'clientX' | 'clientY' | 'target'>) => Point | null;
  /**
   * The `x` that steps between lines aim for, and the point where the last one ended. It counts
   * only while the caret is still at that point.
   */
  private across: { x: number; at: Point } | null = null;

  /** `pointAt` gives the place in the text that is being written nearest to one in the window. */
  constructor(editor: Editor, typing: Typing, pointAt: CaretKeys['pointAt']) {
    this.editor = editor;
    this.typing = typing;
    this.pointAt = pointAt;
    editor.view.root.addEventListener('keydown', (event) => {
      if (event.defaultPrevented || isComposing(event) || menuOpen() || !this.key(event)) return;
      event.preventDefault();
    });
  }

  private key(event: KeyboardEvent): boolean {
    const { editor } = this;
    const { selection, doc } = editor;
    const { key, shiftKey, altKey } = event;
    if (!selection || altKey) return false;
    const command = isMac ? event.metaKey : event.ctrlKey;
    const byWord = isMac ? false : event.ctrlKey;
    const { f } = selection;
    if (key.startsWith('Arrow') && !command && this.inTurned(key, shiftKey)) return true;
    switch (key) {
      case 'ArrowLeft':
      case 'ArrowRight': {
        // Right-to-left text turns the meaning round: there the left arrow goes onward.
        const isBack = (key === 'ArrowLeft') !== this.isRightToLeft();
        const ends = editor.ends();
        // The first step out of a selection goes to its end.
        if (!editor.collapsed() && !shiftKey && !byWord && ends) this.go(isBack ? ends[0] : ends[1], false);
        else {
          const to = step(doc, f, isBack ? -1 : 1, byWord ? 'word' : 'letter');
          // A step that ends where it began has found the end of the text. Going behind a table is
          // then tried, and the caret is only set if that fails.
          const isStuck = !isBack && !shiftKey && to.key === f.key && to.o === f.o;
          if (!isStuck || !this.typing.goBehindTable()) this.go(to, shiftKey);
        }
        return true;
      }
      case 'ArrowUp':
      case 'ArrowDown':
        if (command) return false;
        this.vertically(key === 'ArrowUp' ? -1 : 1, shiftKey);
        return true;
      case 'PageUp':
      case 'PageDown':
        if (command) return false;
        this.byPage(key === 'PageUp' ? -1 : 1, shiftKey);
        return true;
      case 'Home':
      case 'End': {
        const direction = key === 'Home' ? -1 : 1;
        this.go(command ? endOfText(doc, f.key, direction) : lineEnd(editor.view.root, f, direction), shiftKey);
        return true;
      }
      case 'Escape':
        // Outside such an area, Escape is left to others.
        if (!editor.area) return false;
        exec('closeHeader');
        return true;
      case 'Tab':
        if (command) return false;
        this.tab(shiftKey);
        return true;
      default:
        return false;
    }
  }

  /** Where lines run down or up, so do the letters, and the next line is beside. False in other text. */
  private inTurned(key: string, extends_: boolean): boolean {
    const { editor } = this;
    const { focusNode } = document.getSelection() ?? {};
    const holder = focusNode?.parentElement?.closest('.turned');
    const f = editor.selection?.f;
    // False sends the key on to the ordinary handling in `key`.
    if (!holder || !f) return false;
    const isUp = holder.classList.contains('up');
    const onward = isUp ? 'ArrowUp' : 'ArrowDown';
    if (key === 'ArrowUp' || key === 'ArrowDown') {
      this.go(step(editor.doc, f, key === onward ? 1 : -1, 'letter'), extends_);
      return true;
    }
    const range = document.createRange();
    range.setStart(focusNode as Node, document.getSelection()?.focusOffset ?? 0);
    const { left, right, top, bottom } = range.getBoundingClientRect();
    // A line's thickness is the width of the box at the caret, or 16 scaled units where that box
    // has none. With a box from 100 to 120, the right arrow looks at 110 + 22 = 132, just inside
    // the next line.
    const width = right - left || editor.view.scale() * 16;
    const x = (left + right) / 2 + (key === 'ArrowLeft' ? -width : width) * 1.1;
    const target = document.elementFromPoint(x, (top + bottom) / 2);
    const to = this.pointAt({ clientX: x, clientY: (top + bottom) / 2, target });
    const isStuck = !to || (to.key === f.key && to.o === f.o);
    // If the page gives no other place there, the caret goes to the start of the paragraph before
    // or after.
    const beside = isStuck && neighbour(editor.doc, f.key, key === 'ArrowRight' ? 1 : -1);
    if (beside) this.go({ key: beside.key, o: 0 }, extends_);
    else if (to) this.go(to, extends_);
    return true;
  }

  private isRightToLeft(): boolean {
    const p = this.editor.curPara();
    return p !== undefined && cascadeOf(this.editor.doc).paragraph(p).rtl === true;
  }

  private go(to: Point, extends_: boolean): void {
    const { selection } = this.editor;
    // When extending, the anchor stays and only the far end moves. Otherwise both ends meet at
    // `to`.
    this.editor.select({ a: extends_ && selection ? selection.a : to, f: to }, { reveals: true });
  }

  /** To the first or the last place of the line. */
  toLineEnd(direction: 1 | -1): void {
    const { selection, view } = this.editor;
    // The anchor stays, so this selects from there to the line's end.
    if (selection) this.editor.select({ a: selection.a, f: lineEnd(view.root, selection.f, direction) });
  }

  private x(f: Point): number {
    const { across } = this;
    // Coming from `x` 300 through a short line that ends at 120, the caret still aims for 300 in
    // the line after. Once it has moved by other means, its real position counts.
    return across && across.at.key === f.key && across.at.o === f.o ? across.x : (this.editor.caretBox(f)?.x ?? 0);
  }

  private vertically(direction: 1 | -1, extends_: boolean): void {
    const { editor } = this;
    const { selection } = editor;
    if (!selection) return;
    // Out of a selection, the caret leaves from the end that lies ahead.
    const from = editor.collapsed() || extends_ ? selection.f : (editor.ends()?.[direction > 0 ? 1 : 0] ?? selection.f);
    const x = this.x(from);
    const next = lineStep(editor.view.root, from, x, direction);
    if (!next && direction > 0 && !extends_ && this.typing.goBehindTable()) return;
    // With no further line, the caret goes to the beginning of the first line or the end of the
    // last.
    const to = next ?? lineEnd(editor.view.root, from, direction);
    this.go(to, extends_);
    // Keeps the `x` aimed for, not the one reached, and is set after the caret has moved.
    this.across = { x, at: to };
  }

  private byPage(direction: 1 | -1, extends_: boolean): void {
    const { editor } = this;
    const { scroller } = editor.view;
    const box = editor.caretBox();
    if (!box || !editor.selection) return;
    // Both `box` and `x` are taken before scrolling, so that the caret can come back to the same
    // height in the window.
    const x = this.x(editor.selection.f);
    const before = scroller.scrollTop;
    scroller.scrollTop += direction * scroller.clientHeight * 0.9;
    const { top, bottom } = scroller.getBoundingClientRect();
    // If the view couldn't scroll any further, the caret goes to the very end of the text instead.
    const isEnd = scroller.scrollTop === before;
    // Kept 30 pixels inside the view. In one from 100 to 700, a caret whose middle was at 715 is
    // looked for at 670.
    const y = Math.min(Math.max((box.top + box.bottom) / 2, top + 30), bottom - 30);
    const to = isEnd
      ? endOfText(editor.doc, editor.selection.f.key, direction)
      : this.pointAt({ clientX: x, clientY: y, target: null });
    if (!to) return;
    this.go(to, extends_);
    this.across = { x, at: to };
  }

  /** In a table, from cell to cell; at an item's beginning, a level deeper; else a tab. */
  private tab(isBack: boolean): void {
    const { editor } = this;
    const { selection, doc } = editor;
    const p = editor.curPara();
    if (!selection || !p) return;
    // Tables come first, so Tab in a list within a cell still changes the cell.
    if (tableAround(doc, selection.f.key)) {
      exec(isBack ? 'previousCell' : 'nextCell');
      return;
    }
    const { num } = cascadeOf(doc).paragraph(p);
    const isItem = num !== undefined && num.id !== '0';
    // Looks at where the selection begins, so a selection from a paragraph's start is indented
    // even outside a list.
    const isAtStart = editor.ends()?.[0].o === 0;
    // Shift and Tab elsewhere does nothing, but the key still counts as handled.
    if (isAtStart && (isItem || !editor.collapsed())) exec(isBack ? 'decIndent' : 'incIndent');
    else if (!isBack) this.typing.type('\t');
  }
}

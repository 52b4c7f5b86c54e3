/*
 * Lets the user put a chart on the slide or change one that is there. Either way the suite's chart
 * editor gets a chart, its size and the slide's theme, along with a callback that commits the
 * result to the slide. Inserting adds a new object, while editing swaps the chart record inside an
 * existing one, a path the menu command and openObject share.
 */
import { edit as editChart } from '../../suite/charts/edit.ts';
import { sample } from '../../suite/charts/kinds.ts';
import type { ChartRecord } from '../../suite/charts/model.ts';
import { changeObjects, highestId } from '../../suite/drawing/edit/records.ts';
import type { ChartObject, DrawingObject } from '../../suite/drawing/model.ts';
import { edited } from '../../suite/source/origins.ts';
import { cmd } from '../../suite/ui/commands.ts';
import type { Presentation } from '../model/presentation.ts';
import type { SlideEditor } from '../slide/slide-editor.ts';
import { chartOnSlide } from '../slide/surroundings.ts';
import { roomFor } from './room.ts';

/** Opens what an object holds that isn't edited on the slide. */
export function openObject(object: DrawingObject, presentation: Presentation, editor: SlideEditor): void {
  if (object.kind !== 'chart' || presentation.readOnly) return;
  const { theme } = editor.view.surroundings;
  const { chart: old } = chartOnSlide(object, presentation.slide, theme);
  if (!old) return;
  const put = (chart: ChartRecord) => {
    // The kind test narrows the type for edited; an object of another kind comes back as it is.
    const change = (one: DrawingObject) => (one.kind === 'chart' ? edited<ChartObject>(one, { chart }) : one);
    // The list is read when the chart comes back, not when the chart editor opens, so what
    // happened to other objects in between isn't undone.
    editor.objects.commit('Edit Chart', changeObjects(editor.list, new Set([object.id]), change));
  };
  editChart({ chart: old, w: object.w, h: object.h }, put, theme);
}

export function addChartCommands(presentation: Presentation, editor: SlideEditor): void {
  const mayEdit = () => !presentation.readOnly && presentation.slide !== undefined;
  cmd('insertChart', {
    label: 'C&hart...',
    icon: 'chart',
    enabled: mayEdit,
    run: () => {
      editor.endText();
      const { place, instead } = roomFor(presentation, editor, ['chart'], { w: 0.7, h: 0.7 });
      const { x, y, w, h } = place;
      const insert = (chart: ChartRecord) => {
        // The id is worked out as late as the insertion, because it must be free in the list as it
        // then stands: with 7 as the highest id, the new object gets 8 and the name "Chart 8".
        const id = String(highestId(editor.list) + 1);
        editor.add('Insert Chart', [{ kind: 'chart', id, name: `Chart ${id}`, part: '', chart, x, y, w, h }], instead);
      };
      // Read from the last row, not on paper.
      const chart = { ...sample(), fsz: 14, titleFont: { sz: 18, b: false } };
      editChart({ chart, w, h }, insert, editor.view.surroundings.theme);
    },
  });
  const chart = () => editor.objects.selection.find(({ kind }) => kind === 'chart');
  cmd('editChart', {
    label: '&Edit Chart...',
    icon: 'chart',
    enabled: () => mayEdit() && chart() !== undefined,
    run: () => {
      const object = chart();
      if (object) openObject(object, presentation, editor);
    },
  });
}

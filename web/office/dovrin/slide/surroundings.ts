import { fmtDate } from '../../suite/core/date-fields.ts';
import { s } from '../../suite/core/dom.ts';
import { chartPainter } from '../../suite/charts/document-charts.ts';
import type { Surroundings } from '../../suite/drawing/paint/surroundings.ts';
import { basisPlaceOf } from '../../suite/source/origins.ts';
import type { Deck, Slide } from '../model/deck.ts';
import { modelsOf, stackOf, textStylesOf, themeOf } from '../model/inheritance.ts';

/** What a field on a slide shows; any other text is what the file keeps for it. */
function fieldText(type: string, text: string, number: number): string {
  if (type === 'slidenum') return String(number);
  return /^datetime\d/.test(type) ? fmtDate(new Date(), type) : text;
}

/** What the painter of drawing objects asks of the slide around them. */
export function surroundingsOf(deck: Deck, slide: Slide): Surroundings {
  const stack = stackOf(deck, slide);
  const theme = themeOf(stack);
  const number = deck.slides.indexOf(slide) + deck.firstNumber;
  return {
    ...(theme && { theme }),
    models: (object) => modelsOf(stack, object),
    textStyles: (object) => textStylesOf(deck, stack, object),
    field: (type, text) => fieldText(type, text, number),
    tableStyle: (id) => {
      const { styles } = deck.tableStyles();
      return id === undefined ? undefined : styles[id];
    },
    chart: (chart) => {
      const from = basisPlaceOf(chart)?.from ?? slide.source ?? stack.layout?.source;
      return chartPainter(from?.pkg ?? null, theme, null)(chart) ?? s('svg', { class: 'drawn-figure drawn-unknown' });
    },
  };
}

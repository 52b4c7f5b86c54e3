import { fmtDate } from '../../suite/core/date-fields.ts';
import { s } from '../../suite/core/dom.ts';
import { chartIn, chartPainter } from '../../suite/charts/document-charts.ts';
import type { ChartRecord } from '../../suite/charts/model.ts';
import type { ChartObject, Theme } from '../../suite/drawing/model.ts';
import type { Surroundings } from '../../suite/drawing/paint/surroundings.ts';
import { registeredPackage } from '../../suite/package/source-package.ts';
import { basisPlaceOf } from '../../suite/source/origins.ts';
import type { Deck, Slide } from '../model/deck.ts';
import { modelsOf, stackOf, textStylesOf, themeOf } from '../model/inheritance.ts';

/** What a field on a slide shows; any other text is what the file keeps for it. */
function fieldText(type: string, text: string, number: number): string {
  if (type === 'slidenum') return String(number);
  return /^datetime\d/.test(type) ? fmtDate(new Date(), type) : text;
}

/** A chart with what the user has made of it, and the document that it was read from. */
export function chartOnSlide(object: ChartObject, slide: Slide | undefined, theme: Theme | undefined) {
  const { chart, part, source } = object;
  const pkg = (source ? registeredPackage(source) : (basisPlaceOf(object)?.from ?? slide?.source)?.pkg) ?? null;
  return { chart: (chart as ChartRecord | undefined) ?? (pkg && part ? chartIn(pkg, part, theme) : null), pkg };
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

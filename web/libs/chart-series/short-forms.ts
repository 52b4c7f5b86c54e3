import { isRecord } from '../../../src/common/json.ts';

/** The series without axes, and the settings that their short form has on the series itself. */
const SETTINGS = new Map<unknown, string[]>([
  ['wordCloud', ['sizeRange', 'rotationRange', 'gridSize', 'textStyle']],
  [
    'liquidFill',
    ['radius', 'center', 'amplitude', 'waveLength', 'waveAnimation', 'outline', 'backgroundStyle', 'label'],
  ],
  ['segmentedDoughnut', ['radius', 'center', 'segmentCount']],
]);

/** Moves the settings of a short-form series to where a custom renderer can read them. */
export function completeShortForms(option: Record<string, unknown>): void {
  for (const series of [option.series].flat().filter(isRecord)) {
    const settings = SETTINGS.get(series.renderItem);
    if (!settings) continue;
    const given = settings.filter((key) => key in series).map((key) => [key, series[key]] as const);
    series.itemPayload = { ...Object.fromEntries(given), ...(isRecord(series.itemPayload) && series.itemPayload) };
    series.coordinateSystem ??= 'none';
    if (series.renderItem !== 'wordCloud') continue;
    series.colorBy ??= 'data';
    series.encode ??= { itemName: 0, tooltip: 1 };
    if (Array.isArray(series.data)) series.data = series.data.map(wordItem);
  }
}

/** A renderer sees an item's values but not its name, so the word becomes the first value. */
function wordItem(item: unknown): unknown {
  return isRecord(item) && !Array.isArray(item.value) ? { ...item, value: [item.name, item.value] } : item;
}

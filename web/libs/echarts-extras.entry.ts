/*
 * Registers the custom series with the shared ECharts module, along with a preprocessor that
 * completes short-form options before a chart uses them.
 */
import segmentedDoughnut from '@echarts-x/custom-segmented-doughnut';
import * as echarts from 'echarts';
import { barRange, lineRange, stage, violin } from './chart-series/axis-series.ts';
import { liquidFill } from './chart-series/liquid-fill.ts';
import { completeShortForms } from './chart-series/short-forms.ts';
import { wordCloud } from './chart-series/word-cloud.ts';

/**
 * The keys are the names by which a chart's `renderItem` refers to these renderers.
 */
const OWN_SERIES = { wordCloud, liquidFill, barRange, lineRange, violin, stage };

echarts.use(segmentedDoughnut);
for (const [name, renderItem] of Object.entries(OWN_SERIES)) echarts.registerCustomSeries(name, renderItem);
echarts.registerPreprocessor(completeShortForms);

/** The renderers that this bundle has registered. */
export const series = [...Object.keys(OWN_SERIES), 'segmentedDoughnut'];

// Every app is opened and closed two hundred times on one page: nothing of a closed window stays behind.
import assert from 'node:assert/strict';
import { openPage } from '../../support/browser/page.ts';
import { loadShell, openApp } from '../../support/browser/shell.ts';
import { cleanUp } from '../../support/lifetime.ts';
import { startWebProgram } from '../../support/program.ts';
import { processesIn } from '../processes.ts';
import { workingHome } from '../workload.ts';

const ROUNDS = Number(process.argv[2] ?? 200);
const READINGS = 5;

/** How far each figure may rise after the first reading, by which everything has been loaded. */
const ALLOWED_RISE = { heapMb: 20, listeners: 300, nodes: 3000, documents: 3, processes: 1 };

type Reading = Record<keyof typeof ALLOWED_RISE, number>;

try {
  const home = await workingHome();
  const server = await startWebProgram(home);
  const page = await openPage({ expectedErrors: [/status of 404/] });
  await loadShell(page, server.url);
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Performance.enable');
  const apps = await page.evaluate(() => shell.store.apps.map(({ name }) => name));

  async function read(): Promise<Reading> {
    // What a first collection frees may hold more.
    for (let times = 0; times < 3; times++) await devtools.send('HeapProfiler.collectGarbage');
    const { metrics } = await devtools.send('Performance.getMetrics');
    const figure = (name: string) => metrics.find((metric) => metric.name === name)?.value ?? Number.NaN;
    return {
      heapMb: Math.round(figure('JSHeapUsedSize') / 1e5) / 10,
      listeners: figure('JSEventListeners'),
      nodes: figure('Nodes'),
      documents: figure('Documents'),
      processes: processesIn(home.dir).size,
    };
  }

  const readings: Reading[] = [];
  for (let round = 1; round <= ROUNDS; round++) {
    for (const app of apps) {
      const window = await openApp(page, app, { forceNew: true });
      await window.getByRole('button', { name: 'Close Window' }).click();
      await window.waitFor({ state: 'detached' });
    }
    if (round < ((readings.length + 1) * ROUNDS) / READINGS) continue;
    const reading = await read();
    readings.push(reading);
    console.log(`After ${round} rounds:`, reading);
  }

  for (const figure of Object.keys(ALLOWED_RISE) as (keyof Reading)[]) {
    const values = readings.map((reading) => reading[figure]);
    const rise = (values.at(-1) ?? 0) - (values[0] ?? 0);
    assert.ok(rise <= ALLOWED_RISE[figure], `${figure} keeps rising: ${values.join(', ')}`);
  }
  console.log(`${apps.length} apps opened and closed ${ROUNDS} times each`);
} finally {
  await cleanUp();
}

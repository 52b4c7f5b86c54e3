import axe from 'axe-core';
import type { Page } from 'playwright-core';

/** The serious and critical accessibility faults on the page as it stands, a line for each element. */
export async function accessibilityFaults(page: Page): Promise<string[]> {
  await page.evaluate(settled);
  if (!(await page.evaluate('"axe" in globalThis'))) await page.evaluate(axe.source);
  // Frames have no axe that would answer, which it waits for.
  const options = '{ resultTypes: ["violations"], iframes: false }';
  const { violations } = await page.evaluate<axe.AxeResults>(`axe.run(${options})`);
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html} ${node.failureSummary ?? ''}`));
}

/** Waits for what is fading in or out, since its colours are weaker until then. */
async function settled(): Promise<void> {
  const rootsOf = (root: Document | ShadowRoot): (Document | ShadowRoot)[] => [
    root,
    ...[...root.querySelectorAll('*')].flatMap(({ shadowRoot }) => (shadowRoot ? rootsOf(shadowRoot) : [])),
  ];
  const fades = rootsOf(document)
    .flatMap((root) => root.getAnimations())
    .filter(({ effect, playState }) => playState === 'running' && Number(effect?.getComputedTiming().endTime) < 1000);
  await Promise.allSettled(fades.map(({ finished }) => finished));
}

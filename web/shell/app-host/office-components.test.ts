// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { type Component, createApp, h, resolveComponent } from 'vue';
import { getOfficePack } from '../../services/libs/office-pack.ts';
import { officeComponents } from './office-components.ts';

// Vitest hoists this above the imports, so `officeComponents` gets the mock. The empty pack is
// enough, as the loader below ignores it.
vi.mock('../../services/libs/office-pack.ts', () => ({ getOfficePack: vi.fn(async () => ({})) }));

test('the office pack loads only for a template that uses one of its components', async () => {
  const Sheet: Component = { render: () => 'a sheet' };
  const { OstrelSheet = Sheet } = officeComponents({ OstrelSheet: () => Sheet });
  const show = (root: Component) => {
    const el = document.createElement('div');
    createApp(root).component('OstrelSheet', OstrelSheet).mount(el);
    return el;
  };
  // Registering the component must not load the pack. This check comes first because the mock's
  // calls add up.
  show({ render: () => 'plain' });
  expect(getOfficePack).not.toHaveBeenCalled();

  // Vue resolves the kebab-case name to `OstrelSheet`.
  const el = show({ render: () => h(resolveComponent('ostrel-sheet')) });
  // Loading is asynchronous, so the text is polled.
  await expect.poll(() => el.textContent).toBe('a sheet');
});

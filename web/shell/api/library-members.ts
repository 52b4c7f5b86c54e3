/*
 * Offers apps the shell's libraries and the managed widgets made with them. `themedLib` sends the
 * name `echarts` to `getEcharts` and other names to `loadLib`, so `lib('echarts')` and `echarts()`
 * lead to the same themed library. The widget makers have the window bound as their first
 * argument, and apps pass only the rest.
 */
import { translate } from '../../core/i18n/translate.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import type * as Office from '../../office/index.ts';
import { serviceOpen } from '../../services/channels/service-channel.ts';
import { loadLib } from '../../services/libs/load-lib.ts';
import { importOffice } from '../../services/libs/office-pack.ts';
import { getEcharts } from '../../services/managed/chart-theme.ts';
import { createManagedChart } from '../../services/managed/chart.ts';
import { createManagedCodeEditor } from '../../services/managed/code-editor.ts';
import { makeQrSvg } from '../../services/managed/qr.ts';
import { createManagedRichEditor } from '../../services/managed/rich-editor.ts';
import { createManagedThree } from '../../services/managed/scene.ts';
import { createManagedSortable } from '../../services/managed/sortable.ts';
import { createManagedTerminal } from '../../services/managed/terminal.ts';

/** The library loader, whose chart library comes with the shell's theme. */
export const themedLib = ((name: string) => (name === 'echarts' ? getEcharts() : loadLib(name))) as typeof loadLib;

/**
 * Since the window is bound and not read from `this`, an app may take a maker out of `os` and call
 * it alone.
 */
export function libraryMembers(win: WindowRecord) {
  return {
    lib: themedLib,
    echarts: getEcharts,
    qr: makeQrSvg,
    service: { open: serviceOpen },

    /** Deprecated: `<ostrel-file-preview>` shows documents as they are. */
    async patchDocxPreview(...args: Parameters<typeof Office.patchDocxPreview>): Promise<void> {
      // The warning comes before the load, and so appears even when that fails. The import of the
      // office module above is for types only; its code is fetched through `importOffice` when
      // this is called.
      console.warn(translate('deprecatedDocxPreview'));
      const { patchDocxPreview } = await importOffice();
      patchDocxPreview(...args);
    },

    // What these create is disposed with the window, unless the app does so first.
    chart: createManagedChart.bind(null, win),
    sortable: createManagedSortable.bind(null, win),
    three: createManagedThree.bind(null, win),
    codeEditor: createManagedCodeEditor.bind(null, win),
    richEditor: createManagedRichEditor.bind(null, win),
    terminal: createManagedTerminal.bind(null, win),
  };
}

import { type Component } from 'vue';
import { getOfficePack, type OfficePack } from '../../services/libs/office-pack.ts';
import { lazyComponent } from '../../widgets/lazy-component.ts';

/** The office pack's components, by the names that templates use. */
const COMPONENTS: Record<string, (pack: OfficePack) => Component> = {
  OstrelMarkdownEditor: (pack) => pack.markdownEditor,
  OstrelMarkdownPreview: (pack) => pack.markdownPreview,
  OstrelOfficeEditor: (pack) => pack.officeEditor,
  OstrelDocToolbar: (pack) => pack.docToolbar,
  OstrelPdfViewer: (pack) => pack.pdfViewer,
  OstrelToolbarMode: (pack) => pack.toolbarMode,
};

/** Stand-ins that load the office pack when a template first uses one of them. */
export function officeComponents(components = COMPONENTS): Record<string, Component> {
  const standIns = Object.entries(components).map(([name, pick]) => [
    name,
    lazyComponent(async () => pick(await getOfficePack())),
  ]);
  return Object.fromEntries(standIns);
}

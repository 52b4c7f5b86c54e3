import type { Component } from 'vue';
import { asRecord } from '../../../src/common/json.ts';
import FilePreview from './FilePreview.vue';
import type { PreviewServices } from './preview-types.ts';

/** The file viewer with the shell's services built in, so that an app only has to name a file. */
export function createPreviewViewComponent(deps: PreviewServices = {}): Component {
  const definition = asRecord(FilePreview);
  const props = { ...asRecord(definition.props), services: { default: () => deps } };
  return { ...definition, name: 'OstrelFilePreview', props };
}

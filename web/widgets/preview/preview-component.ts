import type { Component } from 'vue';
import { withServices } from '../with-services.ts';
import FilePreview from './FilePreview.vue';
import type { PreviewServices } from './preview-types.ts';

/** The file viewer with the shell's services built in, so that an app only has to name a file. */
export function createPreviewViewComponent(deps: PreviewServices = {}): Component {
  return withServices(FilePreview, 'OstrelFilePreview', deps);
}

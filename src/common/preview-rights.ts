/** What a previewed HTML page may do, in the words of the `sandbox` attribute. */
export const PREVIEW_RIGHTS = 'allow-scripts allow-popups allow-forms allow-modals allow-downloads';

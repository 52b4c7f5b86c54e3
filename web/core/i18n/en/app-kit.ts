/**
 * English texts for loading, failing, retrying and closing with unsaved input.
 */
export default {
  dialogDiscard: 'Close without saving? What you entered here will be lost.',
  loading: 'Loading…',
  loadFailed: 'This couldn’t be loaded: {reason}',
  tryAgain: 'Try Again',
} as const;

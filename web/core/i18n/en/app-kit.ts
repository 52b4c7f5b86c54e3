export default {
  dialogDiscard: 'Close without saving? What you entered here will be lost.',
} as const;

export type SupportErrorCode =
  | 'invalidImages'
  | 'invalidService'
  | 'busy'
  | 'invalidFeedback'
  | 'previewRequired'
  | 'notConfigured'
  | 'feedbackFailed'
  | 'unsupported'
  | 'notReady'
  | 'invalidAction';

/** A refusal for which the server has a text. */
export class DesktopSupportError extends Error {
  readonly code: SupportErrorCode;

  constructor(code: SupportErrorCode, options?: ErrorOptions) {
    super(code, options);
    this.code = code;
  }
}

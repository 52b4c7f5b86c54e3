/** The codes of failures, shared with the drivers. They are stable, so that the model can act on them. */
export const ERR = {
  PERMISSION: 'permission_denied',
  APP_NOT_FOUND: 'app_not_found',
  STALE_REF: 'stale_ref',
  NOT_SUPPORTED: 'not_supported',
  TIMEOUT: 'timeout',
  DRIVER: 'driver_unavailable',
  BAD_REQUEST: 'bad_request',
} as const;

export class DesktopError extends Error {
  readonly code: string;

  constructor(code: string, message?: string) {
    super(message || code);
    this.code = code;
  }
}

/** The request never reached a driver, so sending it again cannot do anything twice. */
export class UnsentError extends DesktopError {}

/** The request was sent and no answer came: nobody knows whether it was carried out. */
export class UnansweredError extends DesktopError {}

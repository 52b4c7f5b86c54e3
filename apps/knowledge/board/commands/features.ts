/** Features that are not offered. Stored and imported boards may hold such cards all the same, and they work there. */
export const BOARD_OFF: ReadonlySet<string> = new Set(['files', 'region', 'web']);

const HOUR_AND_MINUTE = { hour: '2-digit', minute: '2-digit' } as const;

/** The ways in which the menu bar can show the time. */
export const CLOCK_FORMATS = {
  weekday: { weekday: 'short', ...HOUR_AND_MINUTE },
  hm: HOUR_AND_MINUTE,
  hms: { ...HOUR_AND_MINUTE, second: '2-digit' },
  date: { month: 'numeric', day: 'numeric', ...HOUR_AND_MINUTE },
} as const satisfies Record<string, Intl.DateTimeFormatOptions>;

export type ClockFormat = keyof typeof CLOCK_FORMATS;

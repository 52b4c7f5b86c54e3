// The records of a ZIP file. All numbers are little-endian.
export const LOCAL_HEADER = { signature: 0x04034b50, size: 30 };
export const CENTRAL_HEADER = { signature: 0x02014b50, size: 46 };
export const END_RECORD = { signature: 0x06054b50, size: 22 };

export const STORED = 0;
export const DEFLATED = 8;

/** The range of the end record's entry count. */
export const ZIP_MAX_FILES = 65_535;

export function dosDateTime(when: Date): { time: number; date: number } {
  return {
    time: (when.getHours() << 11) | (when.getMinutes() << 5) | (when.getSeconds() >> 1),
    date: (((when.getFullYear() - 1980) & 0x7f) << 9) | ((when.getMonth() + 1) << 5) | when.getDate(),
  };
}

/** Gives a record a field that is read from the file when somebody first asks for it. */
export function readWhenAsked<Record extends object, Key extends keyof Record>(
  record: Record,
  key: Key,
  read: () => Record[Key],
): void {
  let value: { read: Record[Key] } | undefined;
  const get = () => {
    value ??= { read: read() };
    return value.read;
  };
  Object.defineProperty(record, key, { enumerable: true, configurable: true, get });
}

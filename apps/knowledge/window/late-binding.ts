// For calls and values that point forward: what is created early may need what is created late.

export interface DeferredPort<Operations extends object> {
  bind(operations: Operations): void;
  read<Key extends keyof Operations & string>(key: Key): Operations[Key];
}

/** A set of operations that is bound once, after it has been handed around. */
export function deferredPort<Operations extends object>(name: string): DeferredPort<Operations> {
  let bound: Operations | undefined;
  return {
    bind(operations) {
      if (bound) throw new Error(`deferred port "${name}" bound twice`);
      if (!operations) throw new Error(`deferred port "${name}" bind empty`);
      bound = operations;
    },
    read(key) {
      if (!bound) throw new Error(`deferred port "${name}.${key}" used before bind`);
      return bound[key];
    },
  };
}

type Operation = (...args: never[]) => unknown;
type OperationKeys<Port> = {
  [Key in keyof Port]-?: NonNullable<Port[Key]> extends Operation ? Key : never;
}[keyof Port];

/** The named operations of a port, each looked up when it is called. */
export function forwarders<Port extends object, Key extends OperationKeys<Port> & string>(
  port: DeferredPort<Port>,
  ...keys: Key[]
): { [Name in Key]: NonNullable<Port[Name]> } {
  const forward =
    (key: Key) =>
    (...args: never[]) => {
      const operation = port.read(key) as Operation | undefined;
      if (!operation) throw new Error(`The port has no operation "${key}"`);
      return operation(...args);
    };
  return Object.fromEntries(keys.map((key) => [key, forward(key)])) as { [Name in Key]: NonNullable<Port[Name]> };
}

export interface Cell<Value> {
  value: Value;
}

/** A value cell that is bound once, after it has been handed around. */
export function lateRef<Value>(name: string): Cell<Value> & { bind(cell: Cell<Value>): void } {
  let bound: Cell<Value> | undefined;
  function cell(): Cell<Value> {
    if (!bound) throw new Error(`late ref "${name}" used before bind`);
    return bound;
  }
  return {
    bind(next) {
      if (bound) throw new Error(`late ref "${name}" bound twice`);
      if (!next || !('value' in next)) throw new Error(`late ref "${name}" bind empty`);
      bound = next;
    },
    get value() {
      return cell().value;
    },
    set value(value) {
      cell().value = value;
    },
  };
}

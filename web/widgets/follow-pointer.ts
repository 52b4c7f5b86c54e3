/** Follows a press until it is released or cancelled. The returned function gives it up without `onEnd`. */
export function followPointer(onMove: (event: PointerEvent) => void, onEnd: () => void): () => void {
  const press = new AbortController();
  const options = { signal: press.signal, capture: true };
  const end = () => {
    press.abort();
    onEnd();
  };
  addEventListener('pointermove', onMove, options);
  addEventListener('pointerup', end, options);
  addEventListener('pointercancel', end, options);
  return () => press.abort();
}

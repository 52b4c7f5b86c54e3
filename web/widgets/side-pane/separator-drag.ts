interface DragHandlers {
  move(clientX: number): void;
  end(keep: boolean): void;
}

/** Follows the pointer that was pressed on a separator. Returns the operation that abandons the drag. */
export function dragSeparator(press: PointerEvent, separator: Element, { move, end }: DragHandlers): () => void {
  const { pointerId } = press;
  const listening = new AbortController();

  const finish = (keep: boolean) => {
    listening.abort();
    try {
      if (separator.hasPointerCapture(pointerId)) separator.releasePointerCapture(pointerId);
    } catch {
      // The pointer is gone, and its capture with it.
    }
    separator.classList.remove('active');
    end(keep);
  };
  const on = (type: string, handle: (event: PointerEvent) => void) => {
    const listener = (event: Event) => {
      if (event instanceof PointerEvent && event.pointerId === pointerId) handle(event);
    };
    separator.addEventListener(type, listener, { signal: listening.signal });
  };

  separator.setPointerCapture(pointerId);
  separator.classList.add('active');
  on('pointermove', (event) => move(event.clientX));
  on('pointerup', () => finish(true));
  on('pointercancel', () => finish(false));
  // A button released outside the separator may report nothing but this.
  on('lostpointercapture', () => finish(true));
  return () => finish(false);
}

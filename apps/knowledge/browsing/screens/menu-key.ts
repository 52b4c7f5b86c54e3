/** The keyboard's menu key is pressed on a list as a whole, and means the row that is marked in it. */
export function passMenuKey(event: MouseEvent): void {
  // For a key it is 0 or, in newer browsers, -1.
  const { currentTarget, target, button } = event;
  const row = currentTarget instanceof Element ? currentTarget.querySelector('.focused') : null;
  if (!row || target !== currentTarget || button > 0) return;
  event.preventDefault();
  event.stopPropagation();
  const { left, bottom } = row.getBoundingClientRect();
  const place = { clientX: left + 24, clientY: bottom, button: 2 };
  row.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, ...place }));
}

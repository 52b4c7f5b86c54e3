/** Called on a check box or radio button. A click, unlike an assignment, runs the page's handlers. */
export default function setChecked(checked) {
  if (Boolean(this.checked) !== checked) this.click();
}

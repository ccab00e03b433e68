/**
 * Has the browser refuse files that are dropped on the page. Firefox would leave it for them, and with it what is half
 * written, or the whole station where that runs in the page.
 */
export function refuseDroppedFiles(): void {
  document.addEventListener('dragover', (event) => {
    const { dataTransfer, target } = event;
    if (!dataTransfer?.types.includes('Files')) return;
    // To Chromium a picture of another page is a file as well. Text fields take its address.
    const isText = dataTransfer.types.includes('text/plain');
    if (isText && target instanceof Element && target.matches(':read-write')) return;
    event.preventDefault();
    dataTransfer.dropEffect = 'none';
  });
}

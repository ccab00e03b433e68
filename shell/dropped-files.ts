/**
 * Has the browser refuse files that are dropped on the page. Firefox would leave it for them, and with it what is half
 * written, or the whole station where that runs in the page.
 */
export function refuseDroppedFiles(): void {
  document.addEventListener('dragover', (event) => {
    if (!event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'none';
  });
}

/** Safari forgets a field that nobody holds, and the file with it, while the user is still looking for one. */
const asking = new Set<HTMLInputElement>();

/** Lets the user pick a file on a page; null when they think better of it. "accept" narrows what is offered. */
export function pickBrowserFile(accept = ''): Promise<File | null> {
  return new Promise((resolve) => {
    const input = document.createElement('input');
    const answer = (file: File | null) => {
      asking.delete(input);
      resolve(file);
    };
    input.type = 'file';
    input.accept = accept;
    input.addEventListener('cancel', () => answer(null));
    input.addEventListener('change', () => answer(input.files?.[0] ?? null));
    asking.add(input);
    input.click();
  });
}

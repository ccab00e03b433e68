import sirv from 'sirv';
import { KEPT_FILES_ADDRESS, keptFilesFolder } from '../native/kept-files/index.node';
import type { Page } from './page';

/** The page, and beside it the pictures and other files that the station keeps, for the windows that show them. */
export function withKeptFiles(page: Page): Page {
  const serveFile = sirv(keptFilesFolder(), { dev: true, extensions: [], etag: true });
  return {
    ...page,
    answer(request, response) {
      if (!request.url?.startsWith(KEPT_FILES_ADDRESS)) return page.answer(request, response);
      request.url = request.url.slice(KEPT_FILES_ADDRESS.length - 1);
      serveFile(request, response);
    },
  };
}

import { KEPT_FILES_ADDRESS, keptFilePath } from '../../native/kept-files/index.node';
import { answerFile, requestedPath } from './answer-file';
import type { Page } from './page';

/** The page, and beside it the pictures and other files that the station keeps, for the windows that show them. */
export function withKeptFiles(page: Page): Page {
  return {
    ...page,
    answer(request, response) {
      if (!request.url?.startsWith(KEPT_FILES_ADDRESS)) return page.answer(request, response);
      const path = keptFilePath(requestedPath(request).slice(KEPT_FILES_ADDRESS.length));
      if (path === null) response.writeHead(404).end();
      else void answerFile(path, response);
    },
  };
}

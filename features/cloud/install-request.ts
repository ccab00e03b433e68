import type { AuthSource } from '../../engine/features/cloud';
import { askBackEnd, type BackEndAnswer, type BackEndRequest } from '../../foundation/remote/back-end';

/** Where the back-end is, and as whom this install speaks to it. */
export interface InstallCalls {
  readonly baseUrl: string;
  readonly auth: AuthSource;
  /** How long an answer may take; 15 seconds unless given. */
  readonly timeoutMs?: number;
}

type InstallRequest = Pick<BackEndRequest, 'json' | 'method'>;

/**
 * Sends a request, "/api/watch", in this install's name. Null when there is no answer to go by: the install isn't
 * registered, the back-end is out of reach, or it took too long.
 */
export async function askAsInstall(
  { baseUrl: base, auth, timeoutMs }: InstallCalls,
  path: string,
  request?: InstallRequest,
): Promise<BackEndAnswer | null> {
  try {
    const headers = await auth();
    return headers && (await askBackEnd(path, { ...request, headers, base, timeoutMs }));
  } catch {
    return null;
  }
}

/** The JSON that a request is answered with; undefined when it was refused, or for any other reason without one. */
export async function fetchAsInstall(calls: InstallCalls, path: string, request?: InstallRequest): Promise<unknown> {
  const answer = await askAsInstall(calls, path, request);
  return answer?.ok ? answer.body : undefined;
}

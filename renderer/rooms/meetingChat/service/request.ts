import { getRequestToken, requestService, type ServiceRequest } from '../../../core/net';

/** Guests ask with their own token. */
export async function askMeetingChat(
  path: string,
  request: ServiceRequest = {},
): Promise<Response> {
  return requestService(path, { ...request, token: await getRequestToken() });
}

/** Undefined for an answer that is no JSON. */
export function readJson(answer: Response): Promise<unknown> {
  return answer.json().catch(() => undefined);
}

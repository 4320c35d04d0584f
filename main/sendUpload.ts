// Loaded with the first upload: this client is a quarter of all the code, and would hold up every start.
import { Agent, type Dispatcher, request } from 'undici';

const connections = new Agent();

export function sendUpload(
  address: string,
  options: Omit<Dispatcher.RequestOptions, 'origin' | 'path'>,
): Promise<Dispatcher.ResponseData> {
  return request(address, { ...options, dispatcher: connections });
}

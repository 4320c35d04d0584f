import { fetchFile } from '../../core/net';

/** Whether an address within this page still leads to something: they end with the page at the latest. */
export async function probeBlobUrl(address: string, request = fetchFile): Promise<boolean> {
  try {
    const answer = await request(address, { headers: { Range: 'bytes=0-0' } });
    return answer.ok;
  } catch {
    return false;
  }
}

import type { MessageRow } from '../../../bridge';

/** A file about to be sent. */
export interface PickedFile {
  /** An address within this page ("blob:"), or a local path. */
  uri: string;
  name: string;
  /** In bytes. */
  size: number;
  /** MIME type; the picker may not know it. */
  type: string;
  file?: Blob;
  /** In seconds, of a voice note. */
  duration?: number;
}

export interface FileProgress {
  loaded: number;
  total: number;
  percentage: number;
}

export type UploadResult =
  | {
      success: true;
      file_id: string;
      file_url: string;
      thumbnail_url: string | null;
      metadata?: Record<string, unknown> | null;
      expires_at?: MessageRow['expires_at'];
    }
  | UploadRefusal;

export interface UploadRefusal {
  success: false;
  /** For the person. */
  error: string;
  errorCode?: string;
  /** After so long the service may take the same file. */
  waitSeconds?: number;
}

export type LocalFileResult =
  { success: true; localPath: string } | { success: false; error: string };

/** Null when the page has no way to the bytes. */
export async function contentOf({ file, uri }: PickedFile): Promise<Blob | null> {
  if (file) return file;
  return uri.startsWith('blob:') ? (await fetch(uri)).blob() : null;
}

export function revokeBlobUrl(address: string): void {
  if (address.startsWith('blob:')) URL.revokeObjectURL(address);
}

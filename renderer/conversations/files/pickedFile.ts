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
  /** The text is for the person. */
  | { success: false; error: string; errorCode?: string };

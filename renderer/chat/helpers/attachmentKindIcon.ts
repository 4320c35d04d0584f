import { File, FileText, Image, type LucideIcon, Music, Video } from 'lucide-react';
import { fileService } from '../../conversations';

const ICONS: Record<string, LucideIcon> = {
  image: Image,
  video: Video,
  audio: Music,
  document: FileText,
};

/** For a MIME type. */
export function attachmentKindIcon(type: string): LucideIcon {
  return ICONS[fileService.getFileType(type)] ?? File;
}

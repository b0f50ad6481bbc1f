import { useState } from 'react';
import type { NodePreview } from '@/canvas/model/nodePreview';
import { openDocument } from '@/canvas/model/openDocument';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { useSmallPicture } from '@/storage/media/useSmallPicture';

/** A face's picture, never decoded at full size. Nothing while there is none, or when it can't be loaded. */
export function FacePicture({ face, className }: { face: NodePreview; className?: string }) {
  const address = toDisplayMediaUrl(face.src) || undefined;
  const isThumbnail = face.src === openDocument.node(face.id)?.data.thumbnail;
  const own = useDisplayMediaUrl(isThumbnail ? address : undefined);
  const made = useSmallPicture(isThumbnail ? undefined : address);
  const [failed, setFailed] = useState<string>();
  const src = own ?? made;
  if (!src || src === failed) return null;
  return <img className={className} src={src} alt="" draggable={false} onError={() => setFailed(src)} />;
}

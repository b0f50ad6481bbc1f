import { useEffect, useState } from 'react';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import type { ToolPicture } from '../../pictureRuns/records';

/** An address that the page can show. Bytes get a temporary one. */
export function usePictureUrl(picture: ToolPicture | undefined): string | undefined {
  const [made, setMade] = useState<{ of: Blob; url: string }>();
  useEffect(() => {
    if (!(picture instanceof Blob)) return;
    const url = URL.createObjectURL(picture);
    setMade({ of: picture, url });
    return () => URL.revokeObjectURL(url);
  }, [picture]);
  if (picture instanceof Blob) return made?.of === picture ? made.url : undefined;
  return picture && toDisplayMediaUrl(picture);
}

import { useRef, useState } from 'react';
import { errorMessage, failedAt } from '@/common/errors';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { generateThumbnail } from '@/storage/media/offThreadThumbnail';
import { readPicture } from '@/storage/media/readPicture';

const coverSide = 480;

/** A small copy of its own: the cover outlives the picture's node and its project. */
async function storeCover(pictureUrl: string): Promise<string> {
  const picture = await readPicture(pictureUrl).catch(() => null);
  if (!picture?.size) throw new Error('封面读取失败：这张图取不到了，换一张试试');
  try {
    return await persistLibraryMedia(await generateThumbnail(picture, coverSide), 'image');
  } catch (error) {
    throw failedAt('封面保存失败', error);
  }
}

interface CoverState {
  /** Empty without a cover. */
  url: string;
  busy?: boolean;
  error?: string;
}

export interface Cover extends CoverState {
  onPick(pictureUrl: string): Promise<void>;
  onRemove(): void;
}

/** The cover in the editor. Of picks that overlap the last one holds; one that fails leaves the cover as it was. */
export function useCover(initialUrl = ''): Cover {
  const [state, setState] = useState<CoverState>({ url: initialUrl });
  const latest = useRef(0);
  return {
    ...state,
    async onPick(pictureUrl) {
      const sequence = ++latest.current;
      setState(({ url }) => ({ url, busy: true }));
      const outcome = await storeCover(pictureUrl).then(
        url => ({ url }),
        error => ({ error: errorMessage(error) }),
      );
      if (sequence === latest.current) setState(({ url }) => ({ url, ...outcome }));
    },
    onRemove() {
      latest.current++;
      setState({ url: '' });
    },
  };
}

import { Sticker } from 'lucide-react';
import { useEffect } from 'react';
import { useCustomStickersStore } from '../../../stickers/customStickersStore';
import { findStickerProvider, prepareStickerProvider } from '../../../stickers/stickerRegistry';

const size = { width: 20, height: 20 };

export function StickerThumbnail({ stickerId }: { stickerId: string }) {
  useEffect(() => void prepareStickerProvider(stickerId), [stickerId]);
  // Read through the store, since the user's own stickers load late and may be deleted.
  const url = useCustomStickersStore(() =>
    findStickerProvider(stickerId)?.resolveUrl({ stickerId, options: size }),
  );
  if (!url) return <Sticker size={12} />;
  return <img src={url} alt="" draggable={false} width={16} height={16} style={{ objectFit: 'contain' }} />;
}

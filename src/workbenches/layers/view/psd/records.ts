import type { PixelSize } from '@/storage/media/naturalSize';
import type { RgbaPixels } from '@/storage/media/pixels/masks';

export interface PsdLayer {
  name: string;
  left: number;
  top: number;
  right: number;
  bottom: number;
  opacity: number;
  hidden: boolean;
  imageData: RgbaPixels;
}

/** The content of a Photoshop file. The lowest layer comes first. */
export interface PsdDocument extends PixelSize {
  children: PsdLayer[];
  /** The visible layers as one picture. */
  imageData: RgbaPixels;
}

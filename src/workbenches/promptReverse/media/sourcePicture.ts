import { PromptReverseError } from '../asking/reverseError';

export interface SourcePicture {
  /** A JPEG that was encoded anew: upright, with nothing but its pixels. */
  dataUrl: string;
  /** Of the source. */
  width: number;
  height: number;
}

/** The picture at an address, as the models may see it. */
export async function readSourcePicture(_address: string): Promise<SourcePicture> {
  throw new PromptReverseError('MEDIA_READ_FAILED', '暂时不能反推图片');
}

/*
 * Turns picture bytes into PNG bytes. The format is sniffed from the bytes themselves: a PNG goes
 * back as it came, a BMP takes a detour over ffmpeg and two files in a work folder, and the rest
 * is decoded by sharp. What either decoder throws ends as one error, with the first one as its
 * cause.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { sniffImageType } from '@/common/imageType';
import { createFfmpeg, localInput } from '../../media/ffmpeg';
import { inWorkFolder } from '../../media/jobFiles';

export interface PngTools {
  jobsFolder: string;
  getFfmpegPath(): string;
}

/** The image library reads no BMP. */
const bmpToPng = (bytes: Uint8Array, tools: PngTools): Promise<Buffer> =>
  inWorkFolder(tools, async folder => {
    const [input, output] = [join(folder, 'input.bmp'), join(folder, 'output.png')];
    await writeFile(input, bytes);
    const first = ['-frames:v', '1', '-c:v', 'png', '-f', 'image2pipe', '-y', `file:${output}`];
    await createFfmpeg(tools.getFfmpegPath).run([...localInput(input), ...first], { timeoutMs: 30_000 });
    return readFile(output);
  });

/** A picture as other programs open it everywhere. */
export async function transcodeToPng(bytes: Buffer, tools: PngTools): Promise<Buffer> {
  const { extension } = sniffImageType('', bytes);
  if (extension === 'png') return bytes;
  try {
    // The `await` keeps a rejection inside this `try`; a bare `return` would let it pass the catch
    // below.
    if (extension === 'bmp') return await bmpToPng(bytes, tools);
    const { default: sharp } = await import('sharp');
    // As fast as without filters, and half the size.
    return await sharp(bytes).autoOrient().png({ adaptiveFiltering: true, compressionLevel: 3 }).toBuffer();
  } catch (error) {
    throw new Error('图片解码失败，无法转码为 PNG', { cause: error });
  }
}

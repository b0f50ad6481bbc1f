import { createReadStream } from 'node:fs';
import { sniffImageType } from '@/common/imageType';
import { isWebAddress } from '@/common/webAddress';
import { downloadPublic, OversizeDownload } from '../../http/downloadPublic';
import { createPublicRoad } from '../../http/publicRoad';
import type { HostServices } from '../../services';
import { hashOfAddress, mapMediaReferenceToPath } from '../../storage/mediaReferences';
import { type CheckSize, decodeDataUrl, isBase64 } from './dataUrl';

const mebibyte = 1024 * 1024;

const imageLimits = { maxBytes: 64 * mebibyte, timeoutMs: 60_000, maxRedirects: 5 };

export interface VoiceoverZipLimits {
  maxFileBytes: number;
  maxTotalBytes: number;
  remoteTimeoutMs: number;
  maxRedirects: number;
}

export const voiceoverLimits: VoiceoverZipLimits = {
  maxFileBytes: 200 * mebibyte,
  // Larger archives don't open everywhere.
  maxTotalBytes: 3 * 1024 * mebibyte,
  remoteTimeoutMs: 120_000,
  maxRedirects: 5,
};

const isDataUrl = (source: string) => /^data:/i.test(source);

async function readFileWithin(path: string, checkSize: CheckSize): Promise<Buffer> {
  const pieces: Buffer[] = [];
  let size = 0;
  // The file may still grow, so its size is counted while it is read.
  for await (const piece of createReadStream(path, { highWaterMark: mebibyte })) {
    size += piece.length;
    checkSize(size);
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

/**
 * Reads what a comic's pages name. A comic may come from anybody: only media are read, and nothing of the user's own
 * network.
 */
export function createExportMedia({ storage, installation }: Pick<HostServices, 'storage' | 'installation'>) {
  async function readLocalFile(
    source: string,
    checkSize: CheckSize,
    failures: { foreign: string; missing: string },
  ): Promise<Buffer> {
    const path = await storage.resolveLocalMediaPath(source);
    if (path) return readFileWithin(path, checkSize);
    const isReference = hashOfAddress(source) ?? mapMediaReferenceToPath(source, storage.places());
    throw new Error(isReference ? failures.missing : failures.foreign);
  }

  const checkImageSize: CheckSize = size => {
    if (size > imageLimits.maxBytes) throw new Error(`图片超过 ${imageLimits.maxBytes} 字节`);
  };

  async function readImageBytes(source: string): Promise<Buffer> {
    if (isWebAddress(source)) {
      return downloadPublic(source, {
        ...imageLimits,
        what: '远程图片',
        roadTo: createPublicRoad(installation, '远程图片'),
        accept: 'image/*,*/*;q=0.8',
      });
    }
    if (isDataUrl(source)) {
      if (source.includes(',') && !isBase64(source)) throw new Error('项目图片 data URL 仅支持 base64 编码');
      return decodeDataUrl(source, checkImageSize);
    }
    return readLocalFile(source, checkImageSize, {
      foreign: '不是可读取的本地图片引用',
      missing: '本地图片不存在',
    });
  }

  return {
    async readImage(source: string): Promise<Buffer> {
      const bytes = await readImageBytes(source);
      if (bytes.length === 0) throw new Error('图片文件为空');
      sniffImageType(source, bytes);
      return bytes;
    },

    /** `budget` is what the archive can still take. */
    async readVoice(source: string, budget: number, limits = voiceoverLimits): Promise<Buffer> {
      const { maxFileBytes, maxTotalBytes, remoteTimeoutMs: timeoutMs, maxRedirects } = limits;
      const totalMessage = `音频 ZIP 总量超过 ${maxTotalBytes} 字节`;
      if (budget <= 0) throw new Error(totalMessage);
      const checkSize: CheckSize = size => {
        if (size > maxFileBytes) throw new Error(`单文件超过 ${maxFileBytes} 字节`);
        if (size > budget) throw new Error(`${totalMessage}（剩余 ${budget} 字节）`);
      };
      if (isDataUrl(source)) return decodeDataUrl(source, checkSize);
      if (/^blob:/i.test(source)) throw new Error('blob 音频只在当前渲染会话有效，无法由主进程导出');
      if (!isWebAddress(source)) {
        return readLocalFile(source, checkSize, {
          foreign: '不支持的音频引用',
          missing: '未找到音频文件',
        });
      }
      return downloadPublic(source, {
        what: '远程音频',
        roadTo: createPublicRoad(installation, '远程音频'),
        accept: 'audio/*,*/*;q=0.8',
        maxBytes: Math.min(maxFileBytes, budget),
        timeoutMs,
        maxRedirects,
      }).catch(error => {
        if (error instanceof OversizeDownload && budget < maxFileBytes) checkSize(budget + 1);
        throw error;
      });
    },
  };
}

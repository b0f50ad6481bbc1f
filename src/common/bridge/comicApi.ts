import type { HostResult } from '../results';
import type { MediaBytes } from './assetStoreApi';

/** A page as exports read it. All else in it is packed as it is. */
export interface ExportedPage {
  pageNo?: number;
  image?: string;
  voiceoverAudio?: string;
}

export interface ExportedComic {
  meta?: { title?: string };
  pages: readonly ExportedPage[];
}

/** The public words of a film, as its share page gives them. */
export type ShareLinkCopy =
  | { ok: true; text: string; title: string; platform: string; source: 'yt-dlp' | 'web' }
  | { ok: false; error: string };

export interface CleanedHistoryEntry {
  id: string;
  image?: string;
  promptSnapshot?: string;
  source?: string;
  createdAt?: number;
}

export interface WatermarkPage {
  id: string;
  pageNo: number;
  image: string;
  imageData: MediaBytes;
  /** Kept with the picture that is replaced. */
  promptSnapshot?: string;
  status: string;
  history?: readonly CleanedHistoryEntry[];
}

export interface CleanedPage {
  id: string;
  pageNo: number;
  image: string;
  status: string;
  history: CleanedHistoryEntry[];
}

export interface WatermarkAnswer {
  /** No page failed. */
  ok: boolean;
  /** Why nothing was done at all. */
  error?: string;
  processed: number;
  failed: number;
  pages: CleanedPage[];
  errors: { pageId: string; pageNo: number; error: string }[];
  /** Pages whose pictures have no watermark. */
  skipped: { pageId: string; pageNo: number }[];
}

/** What the answer says while the program that removes watermarks isn't there. An empty request finds that out. */
export const noWatermarkTool = '未找到去水印工具 GeminiWatermarkTool';

declare module './api' {
  interface HostApi {
    /** Takes what a user has copied from 抖音, 快手 or 小红书: a text with a share link in it. */
    comicExtractVideoCopy(text: string): Promise<ShareLinkCopy>;
    extractVideoCopy(text: string): Promise<ShareLinkCopy>;
    /** Each of these asks the user where to. `buffer` holds the bytes of any source but a web address. */
    comicExportPageImage(picture: {
      source: string;
      defaultName?: string;
      buffer?: MediaBytes;
    }): Promise<HostResult & { filePath?: string; mimeType?: string }>;
    comicExportProject(request: {
      comic: ExportedComic;
      projectName: string;
      mode?: 'project' | 'voiceover-audio';
    }): Promise<
      HostResult & { filePath?: string; pageCount?: number; imageCount?: number; audioCount?: number }
    >;
    /** Every page that has a picture, unless some are named. */
    comicExportPageImages(request: {
      comic: ExportedComic;
      pageNos?: readonly number[];
    }): Promise<HostResult & { dirPath?: string; imageCount?: number; failed?: number }>;
    comicRemoveWatermarks(request: { pages: readonly WatermarkPage[] }): Promise<WatermarkAnswer>;
  }
}

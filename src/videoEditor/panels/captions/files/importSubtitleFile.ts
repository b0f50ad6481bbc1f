import { decodeText } from '@/common/decodeText';
import { formatBytes } from '@/common/formatBytes';
import type { SubtitleParseResult } from '../records';
import { linesOf } from './lines';
import { parseAss } from './parseAss';
import { parseLrc } from './parseLrc';
import { parseSrt } from './parseSrt';

const largestFile = 5 * 1024 * 1024;
const mostCaptions = 2000;
const shortestLineSeconds = 0.5;
const usualLineSeconds = 3;

/** One caption for each line, spread evenly over the cut. */
export function parsePlainScript({
  input,
  totalDurationSeconds,
}: {
  input: string;
  totalDurationSeconds: number;
}): SubtitleParseResult {
  const lines = linesOf(input);
  const isSpread = totalDurationSeconds > 0 && lines.length > 0;
  const duration = isSpread ? totalDurationSeconds / lines.length : usualLineSeconds;
  return {
    captions: lines.map((text, at) => ({ text, startTime: at * duration, duration })),
    skippedCueCount: 0,
    warnings: isSpread ? ['文稿按行平均铺满了整条时间线，请按配音微调每条起止。'] : [],
  };
}

/** Fails with words for the user. */
export async function importSubtitleFile({
  file,
  totalDurationSeconds,
}: {
  file: File;
  totalDurationSeconds: number;
}): Promise<SubtitleParseResult> {
  if (file.size > largestFile) {
    throw new Error(
      `字幕文件过大（${formatBytes(file.size)}），上限 ${formatBytes(largestFile)}，请拆分后再导入`,
    );
  }
  const input = decodeText(new Uint8Array(await file.arrayBuffer()));
  const isScript = /\.txt$/i.test(file.name);
  const parseTimed = /\.lrc$/i.test(file.name)
    ? parseLrc
    : /^\[Script Info\]/im.test(input)
      ? parseAss
      : parseSrt;
  const result = (isScript ? parsePlainScript : parseTimed)({ input, totalDurationSeconds });
  const { length } = result.captions;
  if (length > mostCaptions)
    throw new Error(`字幕过多（${length} 条），超过上限 ${mostCaptions} 条，请拆分文件后分批导入`);
  if (isScript && result.captions.some(({ duration }) => duration < shortestLineSeconds)) {
    throw new Error(
      `文稿 ${length} 行，平均每行不到 ${shortestLineSeconds} 秒，远超视频时长；请精简文稿或先放入更长的视频`,
    );
  }
  return result;
}

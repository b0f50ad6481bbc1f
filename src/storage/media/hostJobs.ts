import { type MediaJobAnswer, noAudioTrack, noSourceFile } from '@/common/bridge/mediaOpsApi';
import { errorMessage } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import type { HostResult } from '@/common/results';
import { isRootProblem, noRootMessage } from '@/common/rootProblems';
import { type ProcessFacet, platformHost } from '@/platform/platformHost';
import { unsupportedResult, unsupportedText } from '@/platform/unsupported';
import { resolveStorageRoot } from '../storageRoot';
import { readAddressBlob } from './assetBytes';

/** The host's members that make a medium from others. */
export type MediaJob = {
  [Member in keyof ProcessFacet]: ProcessFacet[Member] extends (request: never) => Promise<HostResult>
    ? Member
    : never;
}[keyof ProcessFacet];

/** Whether this edition can cut, join and part media itself. */
export const canEditMedia = (member: MediaJob): boolean =>
  platformHost.capabilities.ffmpeg && member in platformHost.process;

type RequestOf<Member extends MediaJob> = Parameters<ProcessFacet[Member]>[0];
type Success<Member extends MediaJob> = Extract<Awaited<ReturnType<ProcessFacet[Member]>>, { success: true }>;

/** What the host and ffmpeg complain of, and what the user can do about it. The first that matches holds. */
const failures: readonly [RegExp, string][] = [
  [/ffmpeg.*(加载失败|not found|ENOENT)|ENOENT.*ffmpeg/i, '视频处理组件不可用，请在桌面应用中使用或重新安装'],
  [/Unknown encoder|Encoder .* not found/i, '当前 ffmpeg 不支持所选编码器，请换一种格式'],
  [/ENOSPC|EDQUOT|No space left on device|Disk quota exceeded/i, '磁盘空间不足，请清理后重试'],
  [
    /\b(EACCES|EPERM|EROFS)\b|Permission denied|Read-only file system/i,
    '没有读写文件的权限，请检查文件夹权限，或在设置中更换存储路径',
  ],
  [new RegExp(`No such file|${noSourceFile}`, 'i'), '找不到源视频文件'],
  [new RegExp(noAudioTrack), '该视频没有音轨'],
  [/matches no streams|does not contain any stream/i, '素材里没有可用的画面或音轨，请换一份素材'],
  [
    /Invalid data found|moov atom not found|could not find codec parameters|header parsing failed|Empty output/i,
    '素材已损坏，或格式无法识别，请换一份素材，或重新导出后再试',
  ],
  [new RegExp(`PLATFORM_UNSUPPORTED|${unsupportedText('')}`), '网页版不支持此功能，请使用桌面版'],
];

/** The user's text for a known fault of a media job; nothing for any other. */
export function explainMediaFailure(message: string): string | undefined {
  if (isRootProblem(message)) return message;
  return failures.find(([pattern]) => pattern.test(message))?.[1];
}

/** A failed job, whose message the user reads. */
export class MediaJobError extends Error {
  override name = 'MediaJobError';

  constructor(
    message: string,
    /** What the host said: whether the job was cancelled, and the code of its failure. */
    readonly answer: HostResult,
  ) {
    super(message);
  }
}

/** The request with bytes in place of the addresses that the host can't read: `videoData` for `videoUrl`. */
async function withBytes(value: unknown, missing: readonly string[] | undefined): Promise<unknown> {
  if (Array.isArray(value)) return Promise.all(value.map(item => withBytes(item, missing)));
  if (!isRecord(value) || ArrayBuffer.isView(value)) return value;
  const fields = Object.entries(value).map(async ([key, item]) => {
    if (!key.endsWith('Url') || typeof item !== 'string') return [key, await withBytes(item, missing)];
    if (missing && !missing.includes(item)) return [key, item];
    const blob = await readAddressBlob(item, 'application/octet-stream');
    return [key.replace(/Url$/, 'Data'), new Uint8Array(await blob.arrayBuffer())];
  });
  return Object.fromEntries(await Promise.all(fields));
}

/**
 * Has the host make a medium, and fails with a text for the user. `describe` is given the storage root. The request
 * names its media by their addresses, since films are too large to pass through the page; only what isn't on this
 * machine is sent as bytes. After `signal` nothing more is asked of the host; what it does already, its own cancelling
 * member ends.
 */
export async function askMediaJob<Member extends MediaJob>(
  member: Member,
  describe: (rootPath: string) => RequestOf<Member>,
  { signal }: { signal?: AbortSignal } = {},
): Promise<Success<Member>> {
  const ask = platformHost.process[member] as
    | ((request: unknown) => Promise<MediaJobAnswer<object>>)
    | undefined;
  const fail = (answer: HostResult): never => {
    const message = answer.error ?? '';
    const firstLine = message.split(/\r?\n/)[0]?.slice(0, 120);
    throw new MediaJobError(explainMediaFailure(message) ?? (firstLine || '处理失败，请稍后重试'), answer);
  };
  if (!ask || !platformHost.capabilities.ffmpeg) return fail(unsupportedResult(member));
  const rootPath = await resolveStorageRoot({ ensureDefault: true });
  if (!rootPath) return fail({ success: false, error: noRootMessage });

  const request = describe(rootPath);
  const askUnlessStopped = (wish: unknown) => {
    signal?.throwIfAborted();
    return ask(wish);
  };
  try {
    const answer = await askUnlessStopped(request);
    const final = answer.needsBytes
      ? await askUnlessStopped(await withBytes(request, answer.missing))
      : answer;
    return final.success ? (final as Success<Member>) : fail(final);
  } catch (error) {
    if (error instanceof MediaJobError) throw error;
    return fail({ success: false, error: errorMessage(error) });
  }
}

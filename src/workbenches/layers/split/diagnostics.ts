import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { redactUrl } from '@/common/redact';
import type { PixelSize } from '@/storage/media/naturalSize';

/** What the log tells of a split, so that a refused picture can be explained afterwards. No picture is logged whole. */
const log = createLog('layerSplit');

const time = (now = new Date()) =>
  `${now.toTimeString().slice(0, 8)}.${String(now.getMilliseconds()).padStart(3, '0')}`;
const secondsSince = (start: number) => `${((Date.now() - start) / 1000).toFixed(1)}s`;

export const describePicture = ({ type, size }: Blob) =>
  `${type || '未知类型'} ${(size / 1024 / 1024).toFixed(2)}MB`;

export const describeAddress = (address: string) =>
  /^(data|blob):/.test(address)
    ? `${address.slice(0, 20)}…（${address.length} 字符）`
    : redactUrl(address).slice(0, 120);

const forms = {
  'as-is': '原样发（标签已按真实字节校正）',
  reencoded: '本地重编码后（canvas → PNG/JPEG）',
};

interface Shot {
  index: number;
  total: number;
  form: keyof typeof forms;
  entry: string;
  picture: Blob;
  size: PixelSize;
  /** Why it is sent in this form. */
  reason?: string;
}

export function logSplitShot({ index, total, form, entry, picture, size, reason }: Shot): void {
  const { width, height } = size;
  const ratio = height > 0 ? (width / height).toFixed(2) : '—';
  const lines = [
    `第 ${index}/${total} 发 · ${forms[form]}｜入口 ${entry} @${time()}`,
    `   实发 image：${describePicture(picture)}`,
    `   画幅 ${width}×${height}（宽高比 ${ratio}）`,
    reason && `   改发这一形态的原因：${reason}`,
  ];
  log.info(lines.filter(Boolean).join('\n'));
}

const verdicts = {
  ok: '原样一发即过，底图格式上游收',
  'reencode-ok': '原样被拒、本地转码后通过：是底图容器的问题，已由兜底救回',
  'both-failed': '转过格式仍被拒：与容器无关，看图本身（宽高比 / 边长 / 像素数 / 内容审核）',
  'no-retry': '没有再转一发',
};

export function logSplitVerdict(kind: keyof typeof verdicts, ...details: unknown[]): void {
  const text = `⚑ 判定 @${time()}：${verdicts[kind]}`;
  if (kind === 'ok') log.info(text);
  else log.warn(text, ...details.map(detail => (typeof detail === 'string' ? detail : errorMessage(detail))));
}

/** Logs a request, its answer in the caller's words, and how long it took. */
export async function logExchange<Answer>(
  title: string,
  payload: Record<string, unknown>,
  send: () => Promise<Answer>,
  describe: (answer: Answer) => unknown,
): Promise<Answer> {
  const start = Date.now();
  log.info(`▶ ${title} 请求 @${time()}`, payload);
  try {
    const answer = await send();
    log.info(`◀ ${title} 响应 @${time()}｜耗时 ${secondsSince(start)}`, describe(answer));
    return answer;
  } catch (error) {
    log.warn(`✗ ${title} 响应 @${time()}｜耗时 ${secondsSince(start)}`, errorMessage(error));
    throw error;
  }
}

const routes = {
  native: '原生分层（一次调用出全部层）',
  diff: '差分兜底（逐层生图，效果明显更差）',
};

export type SplitRoute = keyof typeof routes;

export const logRoute = (route: SplitRoute, text: string) =>
  log[route === 'native' ? 'info' : 'warn'](`@${time()} 路线 → ${routes[route]}｜${text}`);

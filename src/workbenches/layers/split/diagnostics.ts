import { errorMessage } from '@/common/errors';
import { fnv1a } from '@/common/fnv1a';
import { createLog } from '@/common/log';
import { redactUrl } from '@/common/redact';
import type { PixelSize } from '@/storage/media/naturalSize';

/** The log of splits, by which a refused picture can be explained afterwards. No picture is logged whole. */
const log = createLog('layerSplit');

/** Stands before each further line of a block: the log itself tags only the first. */
const tag = '[layerSplit]';
const rule = '-'.repeat(61);
const block = (lines: readonly (string | undefined)[]) =>
  lines.filter(line => line !== undefined).join(`\n${tag} `);

const time = (now = new Date()) =>
  `${now.toTimeString().slice(0, 8)}.${String(now.getMilliseconds()).padStart(3, '0')}`;
const secondsSince = (start: number) => `${((Date.now() - start) / 1000).toFixed(1)}s`;

/** By this the log's reader recognises a picture. */
const fingerprint = (text: string) => (fnv1a(text) >>> 0).toString(16).padStart(8, '0');

/** Describes a picture in one line. */
export function describeImageForLog(image: string): string {
  if (!image.startsWith('data:'))
    return `${redactUrl(image).slice(0, 120)}（非 data:URL，${image.length} 字符）`;
  const comma = image.indexOf(',');
  const [type = ''] = image.slice('data:'.length, comma).split(';');
  const payload = image.slice(comma + 1);
  const bytes = Math.floor((payload.length * 3) / 4) - (/=*$/.exec(payload.slice(-2))?.[0].length ?? 0);
  const size = `${(bytes / 1024 / 1024).toFixed(2)}MB / ${payload.length} 字符`;
  return `${type} ${size} / 指纹 ${fingerprint(payload)} / 头 ${payload.slice(0, 16)}… / 尾 …${payload.slice(-16)}`;
}

/** `source` is where the picture comes from. */
export function logSplitStart(entry: string, source: string, image: string): void {
  const from = redactUrl(source);
  const shown = from.length > 100 ? `${from.slice(0, 100)}…` : from;
  log.info(
    block([`◆ 任务开始 @${time()}｜入口 ${entry}｜来源 ${shown}`, `  底图 ${describeImageForLog(image)}`]),
  );
}

const forms = {
  'as-is': '原样发（标签已按真实字节校正）',
  reencoded: '本地重编码后（canvas → PNG/JPEG）',
};

interface Shot {
  index: number;
  total: number;
  form: keyof typeof forms;
  entry: string;
  image: string;
  size: PixelSize;
  /** Why the picture is sent in this form. */
  reason?: string;
}

export function logSplitShot({ index, total, form, entry, image, size, reason }: Shot): void {
  const { width, height } = size;
  const ratio = height > 0 ? (width / height).toFixed(2) : '—';
  log.info(
    block([
      rule,
      `第 ${index}/${total} 发 · ${forms[form]}｜入口 ${entry} @${time()}`,
      `  实发 image：${describeImageForLog(image)}`,
      `  画幅 ${width}×${height}（宽高比 ${ratio}）`,
      reason && `  改发这一形态的原因：${reason}`,
      rule,
    ]),
  );
}

/** How the requests of one split went. The log adds what follows from that for later splits. */
export type SplitVerdict =
  | { kind: 'ok' }
  | { kind: 'reencode-ok'; firstError: unknown }
  | { kind: 'both-failed'; firstError: unknown; reencodeError: unknown }
  | { kind: 'no-retry'; firstError: unknown; why: string };

function verdictLines(verdict: SplitVerdict): string[] {
  if (verdict.kind === 'ok') return ['原样一发即过，底图格式上游收'];
  const first = errorMessage(verdict.firstError);
  switch (verdict.kind) {
    case 'reencode-ok':
      return [
        '原样被拒、本地转成 PNG/JPEG 后通过 —— **是底图容器的问题**，已由兜底救回。',
        '  该容器值得进 arkImageInput 的重编码名单，别让它每次都先失败一发。',
        `  第 1 发的原文：${first}`,
      ];
    case 'both-failed':
      return [
        '转过格式仍被拒 —— 与容器无关，看图本身（宽高比 / 边长 / 像素数 / 内容审核）。',
        `  原样发：${first}`,
        `  重编码后：${errorMessage(verdict.reencodeError)}`,
      ];
    case 'no-retry':
      return [`被拒且没有再转一发 —— ${verdict.why}。`, `  第 1 发的原文：${first}`];
  }
}

export function logSplitVerdict(verdict: SplitVerdict): void {
  const [result, ...details] = verdictLines(verdict);
  log[verdict.kind === 'ok' ? 'info' : 'warn'](block([`⚑ 判定 @${time()}：${result}`, ...details]));
}

/** Logs a request, the answer as `describe` puts it, and the time between them. */
export async function logExchange<Answer>(
  title: '原生分层' | '差分生图',
  payload: Record<string, unknown> & { image: string },
  send: () => Promise<Answer>,
  describe: (answer: Answer) => unknown,
): Promise<Answer> {
  const start = Date.now();
  const image = `<${describeImageForLog(payload.image)}>`;
  log.info(`▶ ${title} 请求 @${time()}`, { ...payload, image });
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

interface SplitSummary {
  task: string;
  route: SplitRoute;
  produced: number;
  generations: number;
  startedAt: number;
  failures?: number;
}

export function logSplitSummary(summary: SplitSummary): void {
  const { task, route, produced, generations, startedAt, failures = 0 } = summary;
  log.info(
    `■ ${task} 结束 @${time()}｜路线 ${routes[route]}｜出层 ${produced}｜生图 ${generations} 次｜失败 ${failures}｜总耗时 ${secondsSince(startedAt)}`,
  );
}

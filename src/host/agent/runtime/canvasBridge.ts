import type { ChildProcess } from 'node:child_process';
import { realpath } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { CanvasCommand, CanvasCommandErrorCode, CanvasCommandReply } from '@/common/canvasCommands';
import { errorMessage } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { LruMap } from '@/common/lruMap';
import type { Caller } from '../../channels';
import { isFile, isInsideFolder } from '../../storage/paths';

const commands = new Set([
  ...['snapshot', 'readNode', 'focus', 'models', 'generate'],
  ...['status', 'nodeAction', 'addText', 'addImage', 'thumbnail'],
]);
/** Commands that cost money: without an answer, nobody knows whether they did. */
const paidCommands = new Set(['generate', 'nodeAction']);

/** The page itself waits up to 125 seconds. */
const usualTimeoutMs = 130_000;
const longestTimeoutMs = 300_000;

export interface CanvasBridgeOptions {
  child: ChildProcess;
  /** The page and the project in which the user talks to the agent; nothing while there is none. */
  canvasInUse(): { page: Caller; projectId?: string | null } | undefined;
  /** The folder with the attachments of the agent's chat. */
  attachmentsDir: string;
  /** The file behind a local address; nothing for any other. */
  resolveLocalPath(address: string): Promise<string | null | undefined>;
  log(text: string): void;
}

interface Pending {
  name: string;
  pageId: string;
  timer: NodeJS.Timeout;
}

/** The file in the folder that a path means, wherever its links lead; nothing for one outside. */
async function fileWithin(folder: string, path: unknown): Promise<string | undefined> {
  if (typeof path !== 'string' || !path) return undefined;
  try {
    const [root, file] = await Promise.all([realpath(folder), realpath(resolve(folder, path))]);
    return isInsideFolder(root, file) && (await isFile(file)) ? file : undefined;
  } catch {
    return undefined;
  }
}

/** Carries what the agent wants of the canvas to the page, and its answers back. Lives as long as the runtime. */
export function createCanvasBridge(options: CanvasBridgeOptions) {
  const { child, canvasInUse, attachmentsDir, resolveLocalPath, log } = options;
  const pending = new Map<string, Pending>();
  /** The answers to paid commands: asked again, they cost nothing again. */
  const answered = new LruMap<string, CanvasCommandReply>(200);
  let isOver = false;

  function send(reply: CanvasCommandReply, name = ''): void {
    if (paidCommands.has(name)) answered.set(reply.id, reply);
    if (!child.connected) return;
    child.send(reply, error => error && log(`画布回包发送失败：${errorMessage(error)}`));
  }
  const refuse = (id: string, code: CanvasCommandErrorCode, message: string, name?: string) =>
    send({ v: 1, id, ok: false, error: { code, message } }, name);

  async function receive(frame: unknown): Promise<void> {
    if (isOver || !isRecord(frame)) return;
    if (frame.type === 'canvas.hello') return log(`画布桥已连接（console 插件 ${frame.pluginVersion}）`);
    const { type, id, v, name, timeoutMs } = frame;
    if (type !== 'canvas.command' || typeof id !== 'string' || !id) return;
    if (v !== 1) return refuse(id, 'INTERNAL', `画布协议版本不兼容（v=${v}）`);
    if (timeoutMs !== undefined && !Number.isFinite(timeoutMs))
      return refuse(id, 'INVALID_ARGS', 'timeoutMs 必须是数字');
    if (typeof name !== 'string' || !commands.has(name))
      return refuse(id, 'UNKNOWN_COMMAND', `未知画布命令：${name}`);
    // The command runs already: to run it twice would pay twice.
    if (pending.has(id)) return;
    const earlier = answered.get(id);
    if (earlier) return send(earlier);

    const canvas = canvasInUse();
    if (!canvas) return refuse(id, 'CANVAS_NOT_READY', '画布窗口不在，请回到Tavrel主窗口的画布页');
    const ms =
      timeoutMs === undefined
        ? usualTimeoutMs
        : Math.min(Math.max(Number(timeoutMs), 1000), longestTimeoutMs);
    const timer = setTimeout(() => {
      pending.delete(id);
      const fate = paidCommands.has(name) ? '，可能已提交并计费，请先查看画布再决定是否重试' : '';
      refuse(id, 'TIMEOUT', `画布 ${ms}ms 内未响应${fate}`, name);
    }, ms);
    timer.unref();
    pending.set(id, { name, pageId: canvas.page.id, timer });

    let args = isRecord(frame.args) ? frame.args : {};
    if (name === 'addImage') {
      const localPath = await fileWithin(attachmentsDir, args.localPath);
      if (!pending.has(id)) return;
      if (!localPath) {
        settle(id);
        return refuse(id, 'INVALID_ARGS', 'localPath 必须是TavrelAgent 聊天附件目录下的文件');
      }
      args = { ...args, localPath };
    }
    const { page, projectId } = canvas;
    page.push('qel.onCanvasCommand', { ...(frame as unknown as CanvasCommand), args, projectId });
  }

  function settle(id: string): Pending | undefined {
    const found = pending.get(id);
    clearTimeout(found?.timer);
    pending.delete(id);
    return found;
  }

  const localPathOf = async (address: unknown) =>
    typeof address === 'string' && address.startsWith('asset://')
      ? ((await resolveLocalPath(address).catch(() => null)) ?? null)
      : null;

  /** The agent works with files, and finds them by their paths. */
  async function withPaths(name: string, reply: CanvasCommandReply): Promise<CanvasCommandReply> {
    const result = reply.ok && (name === 'readNode' || name === 'status') ? reply.result : undefined;
    if (!reply.ok || !isRecord(result) || !isRecord(result.media)) return reply;
    const { url, posterUrl, ...media } = result.media;
    const hasPoster = 'posterUrl' in result.media || 'posterLocalPath' in result.media;
    return {
      ...reply,
      result: {
        ...result,
        media: {
          ...media,
          ...('url' in result.media && { url }),
          ...(hasPoster && { posterUrl, posterLocalPath: await localPathOf(posterUrl) }),
          localPath: await localPathOf(url),
        },
      },
    };
  }

  function dispose(): void {
    if (isOver) return;
    isOver = true;
    for (const id of [...pending.keys()]) {
      settle(id);
      refuse(id, 'CANVAS_NOT_READY', 'TavrelAgent 进程已退出');
    }
    child.off('message', receive);
  }

  child.on('message', receive);
  child.once('exit', dispose);
  child.once('error', dispose);
  return {
    dispose,
    pendingCount: () => pending.size,
    /** Takes an answer, once, and only from the page that was asked. */
    async reply(from: Pick<Caller, 'id'>, reply: unknown): Promise<void> {
      if (isOver || !isRecord(reply) || typeof reply.id !== 'string' || typeof reply.ok !== 'boolean') return;
      if (pending.get(reply.id)?.pageId !== from.id) return;
      const asked = settle(reply.id);
      if (asked) send(await withPaths(asked.name, reply as unknown as CanvasCommandReply), asked.name);
    },
  };
}

export type CanvasBridge = ReturnType<typeof createCanvasBridge>;

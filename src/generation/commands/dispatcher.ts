import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasCommand, CanvasCommandReply } from '@/common/canvasCommands';
import { errorMessage } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import { currentProject } from '@/projects/open/openProject';
import { currentChannel } from '../launch/readiness';
import { nodeAction } from './actions/nodeAction';
import { addImage, addText } from './addNodes';
import { rejected, requireArgsObject } from './args';
import {
  isQelCanvasRemoteEnabled,
  isQelCanvasUserAllowed,
  QEL_CANVAS_GATED_COMMANDS,
} from './canvasPermission';
import { generate } from './generate';
import { models } from './reading/models';
import { focus, readNode, snapshot, status } from './reading/readCanvas';
import { thumbnail } from './reading/thumbnail';
import { CanvasCommandError, type CommandHandler } from './records';

const log = createLog('qel画布');

const canvasCommandRegistry = new Map<string, CommandHandler>(
  Object.entries({
    snapshot,
    readNode,
    focus,
    models,
    generate,
    status,
    nodeAction,
    addText,
    addImage,
    thumbnail,
  }),
);

const writingCommands = [...QEL_CANVAS_GATED_COMMANDS, 'addText', 'addImage'];

function withoutInternalKeys(value: unknown): unknown {
  if (!isRecord(value) || Array.isArray(value)) return value;
  const entries = Object.entries(value).filter(([key]) => !key.startsWith('__'));
  return Object.fromEntries(
    entries.map(([key, inner]) => [key, key === 'params' ? withoutInternalKeys(inner) : inner]),
  );
}

function checkPermission() {
  if (!isQelCanvasRemoteEnabled()) {
    throw rejected(
      'AI 助手在画布上生成的功能目前已统一关闭（查看画布、添加文字和图片不受影响）。请如实告诉用户，不要重试。',
    );
  }
  if (!isQelCanvasUserAllowed()) {
    throw rejected(
      '用户在TavrelAgent 的设置 ›「Tavrel」里关闭了「允许 AI 助手在画布上生成」（查看画布、添加文字和图片不受影响）。如需生成，请让用户在那里打开后再说，不要重试。',
    );
  }
}

function execute({ name, args = {}, projectId: usedIn }: CanvasCommand): unknown {
  if (QEL_CANVAS_GATED_COMMANDS.has(name)) checkPermission();
  const projectId = currentProject()?.id;
  if (!projectId)
    throw new CanvasCommandError('CANVAS_NOT_READY', '当前没有打开的项目，请先在Tavrel里打开一个画布');
  if (usedIn && usedIn !== projectId)
    throw new CanvasCommandError('CANVAS_NOT_READY', '用户已离开原项目，请等用户回到那里，或在这里继续对话');
  if (writingCommands.includes(name) && peekCanvasReadonly()) {
    throw rejected('当前项目在Tavrel里是只读查看（另一个标签页或设备正在编辑），不能生成或修改画布');
  }
  const handler = canvasCommandRegistry.get(name);
  if (!handler) throw new CanvasCommandError('UNKNOWN_COMMAND', `未知画布命令：${name}`);
  const layerSplitEnabled = getCurrentConfigs()['layerSplit.enabled'];
  return handler(requireArgsObject(withoutInternalKeys(args)), {
    projectId,
    apiProvider: currentChannel(),
    layerSplitEnabled,
  });
}

function failureReply(id: string, error: unknown): CanvasCommandReply {
  const { code, data } =
    error instanceof CanvasCommandError ? error : { code: 'INTERNAL' as const, data: undefined };
  return {
    v: 1,
    id,
    ok: false,
    error: { code, message: errorMessage(error), ...(data !== undefined && { data }) },
  };
}

/** The one reply to a command, whatever its handler does. */
export async function runCanvasCommand(command: CanvasCommand): Promise<CanvasCommandReply> {
  try {
    return { v: 1, id: command.id, ok: true, result: await execute(command) };
  } catch (error) {
    return failureReply(command.id, error);
  }
}

export async function answerCanvasCommand(
  command: CanvasCommand,
  send: (reply: CanvasCommandReply) => unknown,
): Promise<void> {
  try {
    await send(await runCanvasCommand(command));
  } catch (error) {
    // The result may be what couldn't be sent.
    try {
      await send(failureReply(command.id, error));
    } catch (second) {
      log.warn('回包失败', command.id, second);
    }
  }
}

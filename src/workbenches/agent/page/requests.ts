import { canvasNodeIdPattern } from '@/common/canvasCommands';
import { createLog } from '@/common/log';
import { sendWindowEvent } from '@/common/windowEvents';
import { isQelCanvasUserAllowed, setQelCanvasUserAllowed } from '@/generation/commands/canvasPermission';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { openWebLink, webLinkOf } from '@/platform/openLink';

const log = createLog('qel');

export function focusNode(nodeId: unknown): void {
  if (typeof nodeId !== 'string' || !canvasNodeIdPattern.test(nodeId)) {
    log.warn('忽略不合法的回画布定位请求', typeof nodeId);
    return;
  }
  sendWindowEvent('orvex_select_nodes', { nodeIds: [nodeId] });
  sendWindowEvent('orvex_focus_node', { nodeId });
}

const thisMachine = /^(localhost|.*\.localhost|127\..*|0\.0\.0\.0|\[::1?\])$/;

/** Opens a link of the agent's page in the user's browser; none to this machine, whose programs trust its user. */
export function openOutsideLink(given: unknown): void {
  const link = webLinkOf(given);
  // Links open when the user clicks, not when a script likes to.
  if (link && navigator.userActivation.isActive && !thisMachine.test(new URL(link).hostname))
    void openWebLink(link);
}

let isAsking = false;

/**
 * Lets the agent generate on the canvas once the user has said so here: any code in its page can ask for it, and then
 * spend.
 */
export async function allowCanvas(): Promise<void> {
  if (isAsking || isQelCanvasUserAllowed()) return;
  isAsking = true;
  const isAgreed = await confirmDialog({
    title: '允许智能体在画布上生成？',
    message: '它会自己选择模型并生成图片和视频，每次都消耗积分，而且不会逐次询问。你可以随时关闭。',
    confirmLabel: '允许',
    cancelLabel: '不允许',
  });
  isAsking = false;
  if (isAgreed) setQelCanvasUserAllowed(true);
}

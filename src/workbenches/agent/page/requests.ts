import ipaddr from 'ipaddr.js';
import { canvasNodeIdPattern } from '@/common/canvasCommands';
import { createLog } from '@/common/log';
import { sendWindowEvent } from '@/common/windowEvents';
import { isQelCanvasUserAllowed, setQelCanvasUserAllowed } from '@/generation/commands/canvasPermission';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { openWebLink, webLinkOf } from '@/platform/openLink';
import { currentProject } from '@/projects/open/openProject';
import { agentHost } from '../runtime/useAgentRuntime';

const log = createLog('qel');

/** The agent works on the canvas beside which the user last turned to it, whatever other windows show. */
export const claimCanvas = () => agentHost()?.claimCanvas?.(currentProject()?.id ?? null);

export function focusNode(nodeId: unknown): void {
  if (typeof nodeId !== 'string' || !canvasNodeIdPattern.test(nodeId)) {
    log.warn('忽略不合法的回画布定位请求', typeof nodeId);
    return;
  }
  sendWindowEvent('orvex_select_nodes', { nodeIds: [nodeId] });
  sendWindowEvent('orvex_focus_node', { nodeId });
}

/** Whether a link leads to this machine, whose programs trust whoever sits at it. */
export function leadsToThisMachine(link: string): boolean {
  const name = new URL(link).hostname.replace(/^\[|\]$|\.+$/g, '');
  return ipaddr.isValid(name)
    ? ['loopback', 'unspecified'].includes(ipaddr.process(name).range())
    : /(^|\.)localhost$/.test(name);
}

/**
 * Whether the user has just clicked or typed. Each time counts once: the browser takes it back as soon as a right is
 * handed on for it, even to the studio itself.
 */
function spendUserAction(): boolean {
  if (!navigator.userActivation.isActive) return false;
  const options = { targetOrigin: location.origin, delegate: 'fullscreen' };
  window.postMessage(null, options);
  return true;
}

/** Any code in the agent's page can ask at any time. The user does so with a click there. */
const isAskedByUser = (frame: Element | null) =>
  frame !== null && document.activeElement === frame && spendUserAction();

/** Opens a link of the agent's page in the user's browser; none to this machine. */
export function openOutsideLink(given: unknown, frame: Element | null): void {
  const link = webLinkOf(given);
  if (link && !leadsToThisMachine(link) && isAskedByUser(frame)) void openWebLink(link);
}

let isAsking = false;

/** Lets the agent generate on the canvas once the user has said so here: whoever can ask for it could then spend. */
export async function allowCanvas(frame: Element | null): Promise<void> {
  if (isAsking || isQelCanvasUserAllowed() || !isAskedByUser(frame)) return;
  isAsking = true;
  const isAgreed = await confirmDialog({
    title: '允许 TavrelAgent 在画布上生成？',
    message: '它会自己选择模型并生成图片和视频，每次都会扣费，并且不会逐次询问。你可以随时关闭。',
    confirmLabel: '允许',
    cancelLabel: '不允许',
  });
  // The answer is no wish to be asked again.
  spendUserAction();
  isAsking = false;
  if (isAgreed) setQelCanvasUserAllowed(true);
}

/*
 * Builds one canvas command for each way of handing in a work. The list of kinds also gives the
 * dialog its title, so menu and dialog use the same words. Running a command submits nothing: it
 * sends a window event with the node's id and the kind.
 */
import { Gavel, type LucideIcon, Share2 } from 'lucide-react';
import type { CommandTarget, UserCommand } from '@/canvas/view/commands/userCommands';
import { sendWindowEvent } from '@/common/windowEvents';
import { neighbours } from '@/generation/neighbours';
import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import { isAccountFeatureEnabled } from '@/platform/identity';
import '../events';
import { isGeneratedResult } from './isGeneratedResult';
import type { SubmissionKind } from './submission';

/** Whether works can be handed in at all. */
export const canPublish = (): boolean =>
  getCurrentConfigs()['template.upload.enabled'] && isAccountFeatureEnabled();

export const publishKinds: readonly { kind: SubmissionKind; label: string; icon: LucideIcon }[] = [
  { kind: 'sale', label: '上传到广场（出售）', icon: Gavel },
  { kind: 'share', label: '分享到广场（免费）', icon: Share2 },
];

export const publishCommands: UserCommand[] = publishKinds.map(({ kind, label, icon }) => ({
  id: `publish-${kind}`,
  label,
  icon,
  isAvailable: ({ node }: CommandTarget) => canPublish() && node !== undefined && isGeneratedResult(node),
  async run({ node }) {
    // The event has to wait for drawPictures, and is not sent at all if that resolves to a falsy
    // value.
    if (node && (await neighbours.drawPictures([node.id])))
      sendWindowEvent('orvex_publish_node', { nodeId: node.id, kind });
  },
}));

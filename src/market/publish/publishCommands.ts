import { Gavel, Share2 } from 'lucide-react';
import type { CommandTarget, UserCommand } from '@/canvas/view/commands/userCommands';
import { sendWindowEvent } from '@/common/windowEvents';
import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import { isAccountFeatureEnabled } from '@/platform/identity';
import '../events';
import { isGeneratedResult } from './isGeneratedResult';
import type { SubmissionKind } from './submission';

const publish = (kind: SubmissionKind): Pick<UserCommand, 'isAvailable' | 'run'> => ({
  isAvailable: ({ node }: CommandTarget) =>
    getCurrentConfigs()['template.upload.enabled'] &&
    isAccountFeatureEnabled() &&
    node !== undefined &&
    isGeneratedResult(node),
  run: ({ node }) => node && sendWindowEvent('orvex_publish_node', { nodeId: node.id, kind }),
});

export const publishCommands: UserCommand[] = [
  { id: 'publish-sale', label: '上传到广场（出售）', icon: Gavel, ...publish('sale') },
  { id: 'publish-share', label: '分享到广场（免费）', icon: Share2, ...publish('share') },
];

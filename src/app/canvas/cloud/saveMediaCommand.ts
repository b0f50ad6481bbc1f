/*
 * Offers a canvas command that stores the remote media of one node through the same service as the
 * automatic sync. Label and icon follow the edition, and the work itself is left to the service.
 */
import { CloudUpload, HardDriveDownload } from 'lucide-react';
import { isContent } from '@/canvas/model/records';
import type { UserCommand } from '@/canvas/view/commands/userCommands';
import { collectRemoteMedia } from '@/generation/results/nodeFiles';
import { saveNodeMediaLocally } from '@/generation/services';
import { platformHost } from '@/platform/platformHost';

const isWeb = platformHost.kind === 'web';

/** For a node whose result is still a link that will expire. */
export const saveMediaCommand: UserCommand = {
  id: 'save-media',
  label: isWeb ? '同步到云端' : '保存到本地',
  icon: isWeb ? CloudUpload : HardDriveDownload,
  changesCanvas: true,
  // A node without remote media has nothing to store, so the command isn't available there.
  isAvailable: ({ node }) => Boolean(node && isContent(node) && collectRemoteMedia(node.data).length > 0),
  run: ({ node }) => node && isContent(node) && saveNodeMediaLocally(node.id, node.data),
};

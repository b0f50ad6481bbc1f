import type { DesktopBridge } from '@/common/bridge/api';
import { allMembers, channelOf, groupMembers, memberKind } from '@/common/bridge/members';
import { blockingRoadPath } from '@/common/bridge/roads';
import type { HostConnection } from './connection';
import type { StartupFacts } from './facts';
import { pathOfFile } from './pickedFiles';

/** Members that an app window of a browser has no way to offer. Pages test for them. */
const missing = ['startDrag'];

/** Members that act on the studio's window or on dialogs over it. A browser tab has neither. */
const windowMembers = [
  'minimizeWindow',
  'maximizeWindow',
  'isWindowMaximized',
  'closeWindow',
  'selectSaveFile',
  'selectFolder',
  'downloadAsset',
  'jianyingPickRoot',
  'comicExportProject',
  'comicExportPageImages',
  'comicExportPageImage',
];

/** Holds the page until the host has answered. Only for members without arguments. */
function askBlocking(member: string): unknown {
  const request = new XMLHttpRequest();
  request.open('GET', blockingRoadPath + channelOf(member), false);
  request.send();
  return request.status === 200 ? JSON.parse(request.responseText) : undefined;
}

/** The object through which the page reaches the host, made from the table of members. */
export function createDesktopBridge(
  host: HostConnection,
  { platform, hasWindow, isFrameless }: Pick<StartupFacts, 'platform' | 'hasWindow' | 'isFrameless'>,
): DesktopBridge {
  const absent = hasWindow ? missing : [...missing, ...windowMembers];
  const own: Record<string, unknown> = {
    platform,
    // Only macOS tells what else lies on the clipboard.
    isOwnJpegOnClipboard: () => platform === 'darwin' && askBlocking('isOwnJpegOnClipboard') === true,
    getPathForFile: (file: File) => pathOfFile(host, file),
  };

  function make(member: string): unknown {
    const channel = channelOf(member);
    switch (memberKind(member)) {
      case 'message':
        return (...args: unknown[]) => host.tell(channel, args);
      case 'subscription':
        return (listener: (payload: unknown) => void) => host.listen(channel, listener);
      default:
        return (...args: unknown[]) => host.call(channel, args);
    }
  }

  const bridge: Record<string, unknown> = {};
  const groups = Object.fromEntries(Object.keys(groupMembers).map(group => [group, {}]));
  for (const member of allMembers) {
    if (absent.includes(member)) continue;
    const [name, group] = member.split('.').reverse() as [string, string?];
    const place: Record<string, unknown> = group ? (groups[group] ?? {}) : bridge;
    place[name] = own[member] ?? make(member);
  }
  return { ...bridge, ...groups, isFrameless };
}

/*
 * Pins the channel names that `channelOf` derives from member names, then checks over the whole
 * member tables that neither members nor channels collide.
 */
import { expect, test } from 'vitest';
import { allMembers, channelOf, facetMembers, memberKind } from './members';

// Words split at capitals, but WebSocket, WeChat, OAuth and MP each stay whole. The last three
// rows have channels that splitting alone wouldn't give: `isWindowMaximized` would become
// "is-window-maximized".
test.each([
  ['apiProxyGetUserSelfWithToken', 'api-proxy-get-user-self-with-token'],
  ['readBinaryFileAsBase64', 'read-binary-file-as-base64'],
  ['imageToMp4', 'image-to-mp4'],
  ['cosyvoiceWebSocketSynthesize', 'cosyvoice-websocket-synthesize'],
  ['accountInspectWeChatPoll', 'account-inspect-wechat-poll'],
  ['wechatOAuthLogin', 'wechat-oauth-login'],
  ['wechatMPScanCreate', 'wechat-mp-scan-create'],
  ['quit', 'app:quit'],
  ['getCurrentVersion', 'update:get-current-version'],
  ['isWindowMaximized', 'window-is-maximized'],
])('%s travels on %s', (member, channel) => {
  expect(channelOf(member)).toBe(channel);
});

test('no two members share a channel, and no member stands in two facets', () => {
  const members = Object.values(facetMembers).flat();
  // A set drops repeats, so a member listed twice, even within one facet, makes it smaller than
  // the list.
  expect(new Set(members).size).toBe(members.length);
  // Members of kind "value" or "local" are left out, so a channel name of theirs may coincide with
  // another without failing here.
  const travelling = allMembers.filter(member => !['value', 'local'].includes(memberKind(member)));
  expect(new Set(travelling.map(channelOf)).size).toBe(travelling.length);
});

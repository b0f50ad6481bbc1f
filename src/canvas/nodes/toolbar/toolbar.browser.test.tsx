import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import type { CanvasNodeData } from '@/canvas/model/records';
import { onWindowEvent } from '@/common/windowEvents';
import { registerNodeParts } from '../registry/nodeRegistry';
import { createNodeImageActions } from '../shell/imageActions';
import { NodeToolbar } from './NodeToolbar';

function show(data: CanvasNodeData, switchedOn: string[], deckMember = false) {
  onTestFinished(registerNodeParts({ toolbarActions: Object.fromEntries(switchedOn.map(id => [id, {}])) }));
  const actions = createNodeImageActions('a', data, { width: 300, height: 300 });
  return render(<NodeToolbar node={{ id: 'a', data, actions, deckMember }} />);
}

const tail = ['自定义工具栏', '重命名'];

test.each<[string, CanvasNodeData, boolean, string[]]>([
  ['a picture', { image: 'a' }, false, ['编辑图片', '调色', '标注', ...tail]],
  ['a run of pictures', { images: ['a', 'b'] }, false, ['编辑图片', '标注', ...tail]],
  ['a card of a deck', { image: 'a' }, true, ['编辑图片', '自定义工具栏']],
  [
    'a panorama',
    { images: ['a'], nodeKind: 'panorama' },
    false,
    ['编辑图片', '标注', ...tail, '显示节点信息'],
  ],
  ['a film with a cover', { image: 'a', video: 'b' }, false, ['视频延长', ...tail, '下载']],
  ['a sound', { audio: 'a' }, false, ['重命名', '下载']],
])('%s is offered what is switched on and fits it', async (_, data, deckMember, names) => {
  await show(data, ['edit', 'adjust', 'annotate', 'extend', 'download'], deckMember);
  expect(
    page
      .getByRole('button')
      .elements()
      .map(({ ariaLabel }) => ariaLabel),
  ).toEqual(names);
});

test('without ffmpeg a film is extended untrimmed, and transcoding leads to the desktop edition', async () => {
  const transcode = vi.fn();
  installCanvas({ nodes: [node('a', { video: 'b' })] });
  onTestFinished(onWindowEvent('video-transcode-open', transcode));
  await show({ video: 'b' }, ['extend', 'transcode']);
  await page.getByText('延长', { exact: true }).click();
  await page.getByText('转码').hover();
  await expect.element(page.getByText('网页版不支持转码，点击了解桌面版')).toBeVisible();
  await page.getByRole('button', { name: /^视频转码/ }).click();
  expect(openDocument.nodes.map(({ data }) => data.workbenchTaskType)).toEqual([undefined, 'VIDEO_EXTEND']);
  expect(transcode).not.toHaveBeenCalled();
});

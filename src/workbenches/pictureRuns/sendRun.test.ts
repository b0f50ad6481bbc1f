import { expect, it, vi } from 'vitest';
import type { DispatchDeps, DispatchRequest } from '@/generation/runner/dispatchContract';
import { orderBook } from '@/orders/services';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { sendRun } from './sendRun';

const open = (id: string) => useOpenProject.setState({ project: { id } as ProjectListEntry });

vi.mock('@/generation/launch/dispatch/dispatchGeneration', () => ({ dispatchGenerationByMode: vi.fn() }));
vi.mock('./pictures', () => ({
  storePicture: async (picture: string) => picture,
  readMainPicture: async () => ({ url: 'data:,', size: { width: 1, height: 1 } }),
  readExtraPictures: async ({ pictures }: { pictures: string[] }) => {
    open('other');
    return pictures;
  },
}));

it('marks are read for the project of their run: in another one its node would count as deleted, and be waited for', async () => {
  const during = vi.spyOn(orderBook, 'during').mockResolvedValue(['换成木门']);
  open('own');
  const order = { tool: 'retouch', sourceNodeId: 's', modelId: 'parlo-image-2-o2', prompt: '' } as const;
  const send = sendRun({ ...order, image: 'a', annotatedImage: 'b', textModelId: 'm' });
  const deps = { beginLoadingState() {}, updateNodeData() {}, getNodeData() {} } as unknown as DispatchDeps;
  await send(deps, { resultId: 'n', actualResultId: 'n', data: {} } as DispatchRequest);
  expect(during.mock.calls[0]?.[0]).toEqual({ projectId: 'own', id: 'n', part: 'marks' });
});

import { expect, onTestFinished, test, vi } from 'vitest';
import { settingsKeys } from '@/common/settings';
import { currentProject, useOpenProject } from '../open/openProject';
import { followProjectLists } from './projectLists';

test('an open project that another window renames has its new name here', () => {
  const page = new EventTarget();
  const entry = { id: 'p', name: '旧名', lastModified: 1, nodeCount: 0, systemId: 's' };
  const getItem = (key: string) =>
    key === settingsKeys.projectsIndex ? JSON.stringify([{ ...entry, name: '新名', metaAt: 2 }]) : null;
  vi.stubGlobal('window', page);
  vi.stubGlobal('localStorage', { getItem });
  onTestFinished(() => void vi.unstubAllGlobals());
  useOpenProject.setState({ project: entry });
  onTestFinished(followProjectLists());

  page.dispatchEvent(Object.assign(new Event('storage'), { key: settingsKeys.projectsIndex }));
  expect(currentProject()).toMatchObject({ name: '新名', metaAt: 2 });
});

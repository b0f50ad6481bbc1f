/*
 * Runs both exports against a real open-project state and canvas, with the dialogs and the writers
 * replaced. One test changes the open project while the save dialog is up and looks at what
 * reaches the package writer; the other counts the questions asked before a JSON export.
 */
import { node } from '@tests/builders/canvas';
import { enterDesktop } from '@tests/builders/desktopBridge';
import { beforeEach, expect, test, vi } from 'vitest';
import { installCanvas } from '@/canvas/model/openHistory';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import type { ProjectListEntry } from '@/storage/projects/records';
import { useOpenProject } from '../open/openProject';
import { createJsonExport, createPackageExport } from './exportOpenProject';

vi.mock('../cut/projectCuts', () => ({ keepCut: async () => {} }));
// Answers no, so a JSON export that asks ends there.
vi.mock('@/kit/dialogs/confirmDialog', () => ({ confirmDialog: vi.fn(async () => false) }));

/**
 * Without an id no project is open; without nodes the canvas is empty.
 */
const open = (id: string | undefined, ...nodes: ReturnType<typeof node>[]) => {
  useOpenProject.setState({ project: id ? ({ id, name: id } as ProjectListEntry) : undefined });
  installCanvas({ nodes });
};
beforeEach(() => open('film', node('a', {})));

test.each([
  ['stays open', () => {}, 1],
  // Its stored body goes out, not what lies on the canvas by then.
  ['is closed', () => open(undefined), undefined],
  ['gives way to another', () => open('other'), undefined],
])('a project that %s behind the system’s dialog is exported as a package', async (_, meanwhile, unsaved) => {
  enterDesktop({
    async selectSaveFile() {
      // Runs before the path is answered, just as the user could switch projects behind the
      // dialog.
      meanwhile();
      return '/film.package';
    },
    writeBinaryFile: async () => ({ success: true }),
  });
  const writeProjectPackage = vi.fn(async () => ({ skippedAssets: [] }));
  const packages = { writeProjectPackage, exportProjectPackage: vi.fn() };
  // The failed save makes the export pass on the canvas, if the project is still open: one node,
  // "a". Otherwise that argument is undefined.
  await createPackageExport({ packages, save: async () => false })();
  const [id, , canvas] = (writeProjectPackage.mock.calls[0] ?? []) as unknown[];
  expect([id, (canvas as { nodes: unknown[] } | undefined)?.nodes.length]).toEqual(['film', unsaved]);
});

test.each([
  ['asset:///D:/a.png', 1],
  ['https://cdn.example/a.png', 0],
])('before a JSON file leaves %s behind, the user is asked', async (image, questions) => {
  // The thumbnail is a local file in both cases, yet the web image must raise no question.
  open('film', node('a', { image, thumbnail: 'asset:///D:/small.jpg' }));
  vi.mocked(confirmDialog).mockClear();
  // Rejects to end the export before a download; only the case without a question gets this far.
  const manager = { exportProject: vi.fn(async () => Promise.reject(new Error('enough'))) };
  await createJsonExport({ manager, save: async () => true })();
  expect(confirmDialog).toHaveBeenCalledTimes(questions);
});

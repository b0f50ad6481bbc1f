import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { createSingleFlight } from '@/common/async';
import { downloadBlob } from '@/common/downloadBlob';
import { createLog } from '@/common/log';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { createPieceSink } from '@/storage/media/download/pieceSink';
import { platformMedia } from '@/storage/media/platformMedia';
import { exportProjectJson } from '../bodies/exportJson';
import { bodyVersion } from '../bodies/storedBody';
import { currentProject, useOpenProject } from '../open/openProject';
import { isPackable } from '../packages/mediaSources';
import { listMediaUrls } from '../packages/nodeMedia';
import type { ProjectPackages } from '../packages/projectPackages';
import { packageExtension } from '../packages/records';
import type { ProjectManager } from '../projectManager';
import type { StudioProject } from '../records';
import type { SaveCurrentProject } from '../saving/saveCurrentProject';

const log = createLog('项目包导出');

interface Collaborators {
  packages: Pick<ProjectPackages, 'writeProjectPackage' | 'exportProjectPackage'>;
  save: SaveCurrentProject;
}

/** The open project as it stands on the canvas. */
function canvasRecord(): StudioProject {
  const { nodes, connections, originality } = openDocument;
  const { project, cut } = useOpenProject.getState();
  return {
    nodes,
    connections,
    projectName: project?.name ?? '',
    version: bodyVersion,
    timestamp: Date.now(),
    ...(originality && { originality }),
    ...(cut && { cut }),
  };
}

/** A project's name as every system takes it for a file's. */
export function packageBaseName(projectName: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it looks for
  return projectName.replace(/[<>:"/\\|?*\x00-\x1f]/g, '_').trim() || 'project';
}

/** A file on disk that grows with what is written. */
function openFileSink(filePath: string): WritableStream<Uint8Array> {
  return createPieceSink(async (buffer, piece) => {
    const answer = await platformMedia().writeBinaryFile?.({ filePath, buffer, piece });
    if (!answer?.success) throw new Error(answer?.error || '写入项目包失败');
  });
}

/** The outcome takes the place of an earlier one, which may still stand. */
const outcome = { id: 'project-package' };

/** Saves the open project as a package, to where the user wants it. */
export function createPackageExport({ packages, save }: Collaborators): () => Promise<void> {
  async function write(projectId: string, fileName: string): Promise<string[] | undefined> {
    const { selectSaveFile, writeBinaryFile } = platformMedia();
    const isDesktop = platformHost.capabilities.localFiles && selectSaveFile && writeBinaryFile;
    const filePath = isDesktop
      ? await selectSaveFile({
          title: '导出项目包',
          defaultPath: fileName,
          filters: [{ name: 'Tavrel项目包', extensions: [packageExtension] }],
        })
      : undefined;
    if (isDesktop && !filePath) return undefined;

    useOpenProject.setState({ isExporting: true });
    await (await import('../cut/projectCuts')).keepCut(projectId);
    // The package holds what is on the canvas, as the user expects, most of all when it can't be saved. The system's
    // dialog doesn't hold the studio, so by now the canvas may be another project's.
    const isOpen = currentProject()?.id === projectId;
    const unsaved = !isOpen || peekCanvasReadonly() || (await save()) ? undefined : canvasRecord();
    if (filePath)
      return (await packages.writeProjectPackage(projectId, openFileSink(filePath), unsaved)).skippedAssets;
    const { blob, skippedAssets } = await packages.exportProjectPackage(projectId, unsaved);
    await downloadBlob(blob, fileName);
    return skippedAssets;
  }

  async function exportOpenProject() {
    const project = currentProject();
    if (!project) return;
    try {
      const fileName = `${packageBaseName(project.name)}-${Date.now()}.${packageExtension}`;
      const skipped = await write(project.id, fileName);
      if (!skipped) return;
      if (skipped.length === 0) return toast.success('项目包已导出', outcome);
      log.warn('未能打包的素材', skipped);
      toast.warning(
        `项目包已导出，但有 ${skipped.length} 个素材未能打包（源文件已丢失或链接失效），在其他设备上打开时会显示为空。`,
        { ...outcome, duration: 8000 },
      );
    } catch (error) {
      log.error(project.id, error);
      toast.failure('导出项目包失败', error, { ...outcome, stands: true });
    } finally {
      useOpenProject.setState({ isExporting: false });
    }
  }

  // A second press while the system's dialog opens would bring another one.
  const exporting = createSingleFlight<'package', void>();
  return () => exporting.run('package', exportOpenProject);
}

const isFileOfThisComputer = (url: string) => isPackable(url) && !/^(data|blob|https?):/.test(url);

/** Thumbnails travel in the JSON text. */
const namesFiles = (nodes: readonly CanvasNode[]) =>
  nodes.some(({ data }) =>
    listMediaUrls({ ...data, thumbnail: undefined } as CanvasNodeData).some(isFileOfThisComputer),
  );

function confirmWithoutFiles(files: string) {
  return confirmDialog({
    title: `JSON 文件不包含${files}`,
    message: `JSON 只记下${files}在这台电脑上的位置，在其他设备上无法打开它们。需要一起带走时，请导出项目包。`,
    confirmLabel: '仍要导出 JSON',
  });
}

/** Saves the open project as one JSON file. */
export function createJsonExport({
  manager,
  save,
}: Pick<Collaborators, 'save'> & { manager: Pick<ProjectManager, 'exportProject'> }): () => Promise<void> {
  return async () => {
    const project = currentProject();
    if (!project) return;
    const left = useOpenProject.getState().cut ? '剪辑和素材' : namesFiles(openDocument.nodes) && '素材';
    if (left && !(await confirmWithoutFiles(left))) return;
    try {
      const isSaved = peekCanvasReadonly() || (await save());
      const text = await (isSaved ? manager.exportProject(project.id) : exportProjectJson(canvasRecord()));
      const json = new Blob([text], { type: 'application/json' });
      await downloadBlob(json, `${packageBaseName(project.name)}-${Date.now()}.json`);
    } catch (error) {
      log.error(project.id, error);
      toast.failure('导出项目失败', error);
    }
  };
}

import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasConnection, CanvasNode } from '@/canvas/model/records';
import { encodeMessage } from '@/common/bridge/wire';
import { flushProjects } from '@/projects/flushing';
import { projectActions, saveCurrentProject } from '@/projects/services';
import { databaseManager } from '@/storage/services';

/** What `projects.bench.ts` runs in the page. */

const prompt = '一位宇航员站在红色的沙丘上，远处是双子落日，电影感光线，35mm 胶片，浅景深。'.repeat(3);

function makeNode(place: number): CanvasNode {
  const file = `/home/u/studio/images/${place}.png`;
  return {
    id: crypto.randomUUID(),
    type: 'UNIVERSAL',
    position: { x: (place % 100) * 400, y: Math.floor(place / 100) * 400 },
    width: 300,
    height: 300,
    style: { width: 300, height: 300 },
    sourcePosition: 'right',
    targetPosition: 'left',
    data: {
      mode: 'IMAGE',
      status: 'success',
      prompt,
      apiModel: 'parlo-picture',
      aspectRatio: '16:9',
      imageSize: '2K',
      image: `asset://${file}`,
      images: [`asset://${file}`],
      localFilePath: file,
      hash: 'a'.repeat(64),
      references: [{ nodeId: 'n', imageUrl: `asset://${file}` }],
    },
  };
}

function makeCanvas(): { nodes: CanvasNode[]; connections: CanvasConnection[] } {
  const nodes = Array.from({ length: 5000 }, (_, place) => makeNode(place));
  const id = (place: number) => nodes[place % nodes.length]?.id ?? '';
  const connections = Array.from({ length: 8000 }, (_, place) => ({
    id: `c-${place}`,
    source: id(place),
    target: id(place * 7 + 1),
    type: 'custom' as const,
  }));
  return { nodes, connections };
}

/** A desktop that answers at once. What goes to it is written out as on its way to the host. */
function enterDesktop() {
  const accept = async (...args: unknown[]) => {
    encodeMessage({ channel: 'bench', args });
    return { success: true as const, path: '' };
  };
  globalThis.DesktopBridge = {
    getStorageConfig: async () => ({ success: true, rootPath: '/home/u/studio' }),
    checkAssetFiles: async addresses => addresses.map(() => true),
    saveProjectFile: accept,
    // As this page has written it.
    readProjectFile: async () => ({ success: true, data: '' }),
    saveProjectsIndex: accept,
    readProjectsIndex: async () => ({ success: false, error: 'File not found' }),
  };
}

let projectId = '';

export async function prepareProject(): Promise<void> {
  enterDesktop();
  projectId = (await projectActions.handleCreateProject('大项目')) ?? '';
  await projectActions.handleOpenProject(projectId);
}

/** Puts a large canvas on the screen, none of whose nodes was saved before. */
export async function drawCanvas(): Promise<void> {
  openDocument.change(makeCanvas());
}

export async function changeOneNode(): Promise<void> {
  openDocument.setNodes(nodes => [makeNode(0), ...nodes.slice(1)]);
}

export async function save(): Promise<void> {
  await saveCurrentProject();
  await flushProjects();
}

/** What a save would be if the page wrote the canvas into its database itself. */
export async function put(): Promise<void> {
  const { nodes, connections } = openDocument;
  await (await databaseManager.getDB()).put('media', { nodes, connections }, 'bench');
}

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

export async function keepAsText(): Promise<void> {
  const database = await databaseManager.getDB();
  await database.put('media', JSON.stringify(await database.get('projects', projectId)), 'text');
}

export const timeParsing = (): Promise<number> =>
  timeOf(async () => JSON.parse((await (await databaseManager.getDB()).get('media', 'text')) as string));

export function timeOpening(): Promise<number> {
  projectActions.handleCloseProject();
  return timeOf(() => projectActions.handleOpenProject(projectId));
}

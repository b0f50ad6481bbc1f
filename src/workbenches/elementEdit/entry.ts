import { shownImageOf } from '@/canvas/model/nodeContent';
import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { isContent } from '@/canvas/model/records';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { nodeToolOn, nodeToolPanel, nodeToolStore, openNodeTool } from '@/canvas/nodes/tools/nodeTool';
import { closeImageGrids } from '@/canvas/view/modes/imageGrids';
import { contentNode } from '@/canvas/view/results/besideSource';
import { together } from '@/common/together';
import { onWindowEvents, sendWindowEvent } from '@/common/windowEvents';
import { latePart } from '@/kit/late/latePart';
import { changeWorkbench } from '@/projects/nodeWork';
import type { WorkbenchEntry } from '../frame/records';
import { startPictureRun } from '../pictureRuns/start';
import { prepareCutouts } from '../recognition/cutouts/findCutouts';
import { prepareDetection } from '../recognition/detect';
import { dropCarriedOut } from './dropCarriedOut';
import './events';
import { changeElementEdit, readElementEditState, stampOf, updateItem } from './items';

const Panel = latePart(async () => (await import('./view/ElementEditPanel')).ElementEditPanel);
const Layer = latePart(async () => (await import('./view/SelectionLayer')).SelectionLayer);

function open({ nodeId }: { nodeId: string }) {
  const node = openDocument.node(nodeId);
  if (!node || !isContent(node) || !shownImageOf(node.data) || isCanvasReadonly()) return;
  closeImageGrids();
  openNodeTool({ nodeId, kind: 'elementEdit' });
}

function startCanvas(): () => void {
  return together(
    registerNodeParts({
      toolbarActions: {
        elementEdit: {
          run: ({ id }) => sendWindowEvent('orvex_open_element_edit', { nodeId: id }),
          prepare() {
            prepareCutouts();
            prepareDetection('objects');
          },
        },
      },
      panels: { elementEdit: nodeToolPanel('elementEdit', Panel) },
      layers: {
        elementEdit: {
          Layer,
          isOpen: ({ id }) => nodeToolOn(id, 'elementEdit') !== undefined,
          subscribe: listener => nodeToolStore.subscribe(listener),
        },
      },
    }),
    onWindowEvents({
      orvex_open_element_edit: open,
      orvex_element_edit_request({ elementEditItemIds = [], ...request }) {
        const { items } = readElementEditState(contentNode(request.nodeId)?.data ?? {});
        const carriesOut = items.filter(({ id }) => elementEditItemIds.includes(id)).map(stampOf);
        return startPictureRun('elementEdit', { ...request, carriesOut });
      },
      orvex_element_edit_done: ({ nodeId }) => dropCarriedOut(nodeId),
      // The library answers with this event after the user has chosen a picture.
      orvex_element_edit_reference: ({ nodeId, itemId, image }) =>
        void changeWorkbench(nodeId, data =>
          changeElementEdit(data, state => updateItem(state, itemId, { referenceImage: image })),
        ),
    }),
  );
}

export const elementEditEntry: WorkbenchEntry = { startCanvas };

import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import type { ToolbarActionHandler } from '@/canvas/nodes/registry/records';
import { closeNodeTool, nodeToolOn, nodeToolPanel, openNodeTool } from '@/canvas/nodes/tools/nodeTool';
import { together } from '@/common/together';
import { connectAgentNeighbours } from '@/generation/commands/neighbours';
import { connectGenerationNeighbours } from '@/generation/neighbours';
import { latePart } from '@/kit/late/latePart';
import type { WorkbenchEntry } from '../frame/records';
import { isMadeByImageTool, lostInputsText, readImageToolRun } from '../pictureRuns/records';
import { withoutMargins } from '../pictureRuns/sendRun';
import { startPictureRuns } from '../pictureRuns/start';
import { prepareDetection } from '../recognition/detect';

const loadPanel = async () => (await import('./panel/ImageToolPanel')).ImageToolPanel;
const Panel = latePart(loadPanel);

/** Opens a tool. A second press closes it again. */
const opens = (subject: string): ToolbarActionHandler => ({
  prepare() {
    // This only loads ahead. A failure is shown when the user opens the panel.
    loadPanel().catch(() => {});
    if (subject === 'emotion') prepareDetection('faces');
  },
  run({ id: nodeId }) {
    if (nodeToolOn(nodeId, 'imageTool')?.subject === subject) closeNodeTool();
    else openNodeTool({ nodeId, kind: 'imageTool', subject });
  },
});

function startCanvas(): () => void {
  return together(
    startPictureRuns(),
    connectAgentNeighbours({
      loadImageTools: async () => (await import('./agentPrompts')).agentPrompts,
    }),
    registerNodeParts({
      panels: { imageTool: nodeToolPanel('imageTool', Panel) },
      toolbarActions: {
        adjust: opens('adjust'),
        emotion: opens('emotion'),
        lighting: opens('lighting'),
        multiAngle: opens('multiAngle'),
      },
    }),
  );
}

export const imageToolsEntry: WorkbenchEntry = {
  startPage: () =>
    void connectGenerationNeighbours({
      finishLateResult: (data, result) => withoutMargins(result, readImageToolRun(data)?.outputCrop),
      describeLostInputs: data =>
        isMadeByImageTool(data) && !readImageToolRun(data) ? `生成已中断，${lostInputsText}` : undefined,
    }),
  startCanvas,
};

import { Info, Settings2, TextCursorInput } from 'lucide-react';
import { Suspense, useState } from 'react';
import { nodeKindFacts } from '@/canvas/model/nodeKinds';
import { sendWindowEvent } from '@/common/windowEvents';
import { LateDialogFailure } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';
import { closeGenerationCard, generationCardStore, openGenerationCard } from '../generationCardStore';
import { useNodeRegistry } from '../registry/nodeRegistry';
import type { ToolbarNode } from '../registry/records';
import { ActionControl } from './ActionControl';
import { isActionAvailable, listActions, listFixedActions, toolbarKindOf } from './actions';
import { BarSeparator, FloatingBar, NodeToolbarButton } from './barPieces';
import { pinnedIds, toolsOf, useToolbarPrefs } from './customise/toolbarPrefs';
import type { NodeToolbarAction } from './records';

const ToolbarCustomizeDialog = latePart(
  async () => (await import('./customise/ToolbarCustomizeDialog')).ToolbarCustomizeDialog,
  LateDialogFailure,
);

/** The tools of a picture, film or sound: those that the user has pinned, and a fixed tail. */
export function NodeToolbar({ node }: { node: ToolbarNode }) {
  const kind = toolbarKindOf(node.data);
  const handlers = useNodeRegistry(registry => registry.toolbarActions);
  const layout = useToolbarPrefs(prefs => prefs[kind]);
  const [openMenuId, setOpenMenuId] = useState<string>();
  const [isCustomising, setCustomising] = useState(false);
  const tools = listActions(kind, handlers);

  const controlsOf = (actions: NodeToolbarAction[]) =>
    actions
      .filter(action => isActionAvailable(action, node))
      .map(action => (
        <ActionControl
          key={action.id}
          action={action}
          node={node}
          isOpen={openMenuId === action.id}
          setOpen={isOpen => setOpenMenuId(id => (isOpen ? action.id : id === action.id ? undefined : id))}
        />
      ));
  const pinned = controlsOf(toolsOf(pinnedIds(layout, tools), tools));
  const fixed = controlsOf(listFixedActions(kind, handlers));
  if (node.deckMember && pinned.length + fixed.length === 0) return null;

  return (
    <>
      <FloatingBar label="节点工具栏">
        {pinned}
        {tools.length > 0 && (
          <NodeToolbarButton icon={Settings2} name="自定义工具栏" onClick={() => setCustomising(true)} />
        )}
        {tools.length > 0 && (!node.deckMember || fixed.length > 0) && <BarSeparator />}
        {!node.deckMember && (
          <NodeToolbarButton
            icon={TextCursorInput}
            name="重命名"
            onClick={() => sendWindowEvent('orvex_start_node_rename', { nodeId: node.id })}
          />
        )}
        {fixed}
        {!node.deckMember && <NodeInfoToggle node={node} />}
      </FloatingBar>
      <Suspense>
        {isCustomising && (
          <ToolbarCustomizeDialog kind={kind} tools={tools} onClose={() => setCustomising(false)} />
        )}
      </Suspense>
    </>
  );
}

/** Other nodes than those of workbenches show their details on a click. */
function NodeInfoToggle({ node: { id, data } }: { node: ToolbarNode }) {
  const isShown = generationCardStore(card => card.nodeId === id);
  if (!nodeKindFacts(data)?.isWorkbench) return null;
  return (
    <NodeToolbarButton
      icon={Info}
      name={isShown ? '收起节点信息' : '显示节点信息'}
      active={isShown}
      data-node-info-toggle
      onClick={() => (isShown ? closeGenerationCard() : openGenerationCard(id))}
    />
  );
}

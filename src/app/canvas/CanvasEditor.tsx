/*
 * Draws the canvas of one project and mounts the menus, overlays and dialogs that work on it as
 * children of the view. The services behind them start in a layout effect when the editor mounts,
 * and stop when it unmounts. Nothing here reacts to a changed projectId by itself: EditorScreen
 * keys the editor by project, so that another project gets a fresh mount.
 */
import { useLayoutEffect, useState } from 'react';
import { FoldLayers } from '@/canvas/fold/FoldLayers';
import { openDocument } from '@/canvas/model/openDocument';
import { NodeDialogs } from '@/canvas/nodes/NodeDialogs';
import { NodeShell } from '@/canvas/nodes/shell/NodeShell';
import { ShortcutSettingsModal } from '@/canvas/view/commands/settings/ShortcutSettingsModal';
import { CanvasView } from '@/canvas/view/flow/CanvasView';
import { GroupNode } from '@/canvas/view/groups/GroupNode';
import { SelectionLayer } from '@/canvas/view/groups/selection/SelectionLayer';
import { CanvasContextMenu } from '@/canvas/view/menus/CanvasContextMenu';
import { DropSparkOverlay } from '@/canvas/view/menus/DropSparkOverlay';
import { SelectionDragBar } from '@/canvas/view/menus/SelectionDragBar';
import { FocusPickSpotlight } from '@/canvas/view/picking/FocusPickSpotlight';
import { ReferencePickLayer } from '@/canvas/view/picking/ReferencePickLayer';
import { useCanvasDiagnosticsContext } from '../monitoring/useCanvasDiagnosticsContext';
import { startCanvasServices } from './canvasServices';
import { EmptyCanvasHint } from './EmptyCanvasHint';
import { FocusEditorOverlay } from './focus/FocusEditorOverlay';
import { NodeSearchDialog } from './search/NodeSearchDialog';
import { readViewport } from './viewportPersistence';

/**
 * Kept outside the component, so that every render passes the view the same object.
 */
const nodeTypes = { UNIVERSAL: NodeShell, group: GroupNode };

/** The canvas of the open project, with the bars, menus and layers that other rooms put on it. */
export function CanvasEditor({ projectId }: { projectId: string }) {
  // Read once per mount and then kept. A viewport stored later, while the user moves about, must
  // not turn a first look into a return visit. With no stored viewport the view fits the content
  // at the start.
  const [isFirstLook] = useState(() => readViewport(projectId) === undefined);
  // Before the view draws: it shows only the controls whose neighbours are connected.
  useLayoutEffect(startCanvasServices, []);
  useCanvasDiagnosticsContext({ view: 'canvas', document: openDocument });
  return (
    <CanvasView nodeTypes={nodeTypes} fitsAtStart={isFirstLook}>
      <SelectionDragBar />
      <FocusEditorOverlay />
      <SelectionLayer />
      <ReferencePickLayer />
      <FocusPickSpotlight />
      <FoldLayers />
      <CanvasContextMenu />
      <DropSparkOverlay />
      <EmptyCanvasHint />
      <NodeSearchDialog />
      <NodeDialogs />
      <ShortcutSettingsModal />
    </CanvasView>
  );
}

/*
 * Holds the state that the two viewer modes share and stores the view when the user closes it. The
 * state is read from the node once; after that the scenes report each turn into a ref, which
 * causes no drawing. Switching modes and closing both start from that ref. The mannequins go
 * another way: they are written to the node at once and read back from it.
 */
import { Globe } from 'lucide-react';
import { useRef, useState } from 'react';
import { useOpenNode } from '@/canvas/model/hooks';
import type { PanoramaRequest } from '@/canvas/model/hub/panoramaRequest';
import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData } from '@/canvas/model/records';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { toast } from '@/kit/dialogs/toast';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import { changeWorkbench } from '@/projects/nodeWork';
import type { OverlayProps } from '../../frame/records';
import { WorkbenchFrame } from '../../frame/WorkbenchFrame';
import type { PanoramaMode } from '../records';
import { LongStripViewfinder } from './LongStripViewfinder';
import { inMode, type LongStripActor, type SphereView, viewerStateOf } from './records';
import { SphereViewer } from './SphereViewer';

/**
 * One constant list keeps its identity between renders. A new empty array each time would make the
 * strip's effect run at every render.
 */
const noActors: readonly LongStripActor[] = [];

/** The viewer in which the user looks around in a panorama, and takes pictures of it. */
export function PanoramaViewer({ request, onClose }: OverlayProps<PanoramaRequest>) {
  usePanelTracking('tool.panorama-view');
  const { nodeId } = request;
  // A snapshot from the first render, so later changes of the node don't move the view under the
  // user.
  const [data] = useState((): CanvasNodeData => openDocument.node(nodeId)?.data ?? {});
  const [viewer, setViewer] = useState(() => viewerStateOf(nodeId, data, request.source));
  const [isMirrored, setMirrored] = useState(data.panoramaMirror === true);
  // This is read live, as edits come back through the node. The snapshot steps in if the node is
  // gone.
  const { longStripActors } = useOpenNode(nodeId)?.data ?? data;
  const actors = Array.isArray(longStripActors) ? (longStripActors as LongStripActor[]) : noActors;
  const canEdit = !peekCanvasReadonly();
  const isPanorama = data.nodeKind === 'panorama';
  // viewerStateOf leaves out both sources for a picture that isn't the node's own, so such a
  // picture can't be switched.
  const isDual = Boolean(viewer.panoramaSource && viewer.wideImageSource);
  /** The present view. It is a ref, since React needn't draw at each frame. */
  const seen = useRef(viewer);
  /** Notes the present view. A report may come from the scene of the other mode, after the user has switched. */
  function see(mode: PanoramaMode, view: Partial<SphereView>) {
    // A report from the other mode would also bring the wrong unit, as the sphere counts yaw in
    // degrees and the strip in radians.
    if (seen.current.mode === mode) seen.current = { ...seen.current, ...view };
  }

  function close() {
    // The view is stored, so that the next visit begins there.
    if (canEdit && isPanorama) {
      // The node stores degrees whichever mode is open, so a strip's yaw of π becomes 180. Angles
      // are rounded to a tenth: 123.456 is stored as 123.5.
      const { yaw, pitch, fov } = inMode(seen.current, 've720');
      changeWorkbench(nodeId, () => ({
        panoramaYaw: Math.round(yaw * 10) / 10,
        panoramaPitch: Math.round(pitch * 10) / 10,
        panoramaFov: fov,
        panoramaMirror: isMirrored,
      }));
    }
    onClose();
  }

  function switchMode(mode: PanoramaMode) {
    // The ref is the base here, because the viewer state still has the direction from the opening
    // or the last switch.
    const next = inMode(seen.current, mode);
    // Set along with the state, so that from now on reports of the new mode count and those of the
    // old one are ignored.
    seen.current = next;
    setViewer(next);
    toast.info(mode === 've720' ? '切到 360° 全景' : '切到 长图');
  }

  const shared = { viewer, isMirrored, canEdit, onMirror: setMirrored };
  return (
    <WorkbenchFrame
      title="全景查看"
      icon={<Globe size={15} />}
      subject={
        <SegmentedControl
          size="sm"
          aria-label="查看方式"
          value={viewer.mode}
          options={[
            { value: 've720', label: '360° 全景', disabled: viewer.mode !== 've720' && !isDual },
            { value: 'long-strip', label: '长图', disabled: viewer.mode !== 'long-strip' && !isDual },
          ]}
          onChange={switchMode}
        />
      }
      onClose={close}
    >
      {viewer.mode === 've720' ? (
        <SphereViewer {...shared} onView={view => see('ve720', view)} />
      ) : (
        <LongStripViewfinder
          {...shared}
          actors={actors}
          onActors={longStripActors => changeWorkbench(nodeId, () => ({ longStripActors }))}
          onYaw={yaw => see('long-strip', { yaw })}
        />
      )}
    </WorkbenchFrame>
  );
}

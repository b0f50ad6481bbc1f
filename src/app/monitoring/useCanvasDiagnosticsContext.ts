/*
 * Counts what the open canvas holds and passes it on in two ways. Stall reports pull it through a
 * provider, which counts afresh when it is called. A host other than the web one gets it pushed:
 * at once, every ten seconds, and shortly after the nodes change. Unmounting or switching to
 * another canvas takes both back.
 */
import { useEffect } from 'react';
import type { DocumentStore } from '@/canvas/model/documentStore';
import { getNodeMediaKind } from '@/canvas/model/nodeMedia';
import { renderQualityStore } from '@/canvas/model/quality/renderQuality';
import { isContent } from '@/canvas/model/records';
import { setCanvasDiagnosticsProvider } from '@/canvas/model/stalls/probes';
import type { CanvasContext } from '@/canvas/model/stalls/records';
import { attempt } from '@/common/attempt';
import { every } from '@/common/every';
import { together } from '@/common/together';
import { platformHost } from '@/platform/platformHost';
import { isTelemetryAllowed } from '@/platform/telemetry/trackEvent';

const syncEveryMs = 10_000;
const settleMs = 1000;

function countContent(view: string, { nodes, connections, viewport }: DocumentStore): CanvasContext {
  // Kinds are counted among content nodes only, so the media counts may add up to less than
  // nodeCount, which takes in every node.
  const kinds = nodes.filter(isContent).map(node => getNodeMediaKind(node.data));
  const count = (kind: string) => kinds.filter(other => other === kind).length;
  return {
    view,
    nodeCount: nodes.length,
    edgeCount: connections.length,
    zoom: viewport.zoom,
    imageNodeCount: count('image'),
    videoNodeCount: count('video'),
    audioNodeCount: count('audio'),
  };
}

function embeddedMediaMb({ nodes }: DocumentStore): number {
  // Looks at the values of each node's data and one level into arrays; a data URL deeper inside an
  // object isn't seen. The length is in characters: 3,500,000 of them give 3, and 400,000 give 0.
  const length = nodes
    .flatMap(node => Object.values(node.data).flat())
    .reduce<number>(
      (sum, value) => sum + (typeof value === 'string' && value.startsWith('data:') ? value.length : 0),
      0,
    );
  return Math.round(length / 1024 ** 2);
}

/**
 * An empty context still sends the quality tier and the telemetry choice, with the canvas fields
 * undefined.
 */
function tellHost(context: CanvasContext): void {
  attempt(() =>
    platformHost.shell.syncCanvasContext({
      view: context.view,
      node_count: context.nodeCount,
      edge_count: context.edgeCount,
      image_nodes: context.imageNodeCount,
      video_nodes: context.videoNodeCount,
      audio_nodes: context.audioNodeCount,
      quality_tier: renderQualityStore.getPreference(),
      telemetry_off: !isTelemetryAllowed(),
    }),
  );
}

/** The host can't ask a page that has crashed, so it is kept informed. */
function keepHostInformed(view: string, document: DocumentStore): () => void {
  const sync = () => tellHost(countContent(view, document));
  sync();
  let settling: ReturnType<typeof setTimeout> | undefined;
  return together(
    every(syncEveryMs, sync),
    document.subscribe('nodeIds', () => {
      // Each change starts the wait over: ten nodes added in quick succession make one message, a
      // second after the last.
      clearTimeout(settling);
      settling = setTimeout(sync, settleMs);
    }),
    () => clearTimeout(settling),
    // A later crash is none of this canvas's doing.
    () => tellHost({}),
  );
}

/** Lets the reports of freezes and crashes say what the canvas held. */
export function useCanvasDiagnosticsContext({ view, document }: { view: string; document: DocumentStore }) {
  useEffect(() => {
    setCanvasDiagnosticsProvider(() => ({
      ...countContent(view, document),
      embeddedMediaMb: embeddedMediaMb(document),
    }));
    // React runs this before the effect for a new document, so the null doesn't wipe out the newer
    // provider.
    return () => setCanvasDiagnosticsProvider(null);
  }, [view, document]);
  useEffect(
    () => (platformHost.kind === 'web' ? undefined : keepHostInformed(view, document)),
    [view, document],
  );
}

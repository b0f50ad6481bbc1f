import type { ChannelRegistry } from '../channels';
import type { CrashMarkerStore } from './crashMarkerStore';
import { describeGpuMode } from './gpu';
import { type DiagnosticSources, lightDiagnostic } from './mainDiagnostic';
import type { GpuInfo } from './records';

export interface TelemetryHandlerParts {
  store: CrashMarkerStore;
  sources: DiagnosticSources;
  readGpu(): Promise<GpuInfo | undefined>;
  gpuCrashes(): number;
}

export function registerTelemetryHandlers(
  channels: ChannelRegistry,
  { store, sources, readGpu, gpuCrashes }: TelemetryHandlerParts,
): void {
  channels.handle('peekCrashMarkers', store.peek);
  channels.handle('clearCrashMarkers', uids => {
    store.clearByUids(uids);
    return { success: true };
  });
  channels.handle('getMainDiagnostic', () => lightDiagnostic(sources));
  channels.handle('getGpuMode', async () => describeGpuMode(await readGpu(), gpuCrashes()));
  channels.handle('syncCanvasContext', sources.canvasContext.sync);
  channels.handle('recordBreadcrumb', sources.breadcrumbs.add);
  channels.handle('requestMemSnapshot', () => void sources.memory.recordProcessSnapshot('heavy-freeze'));
}

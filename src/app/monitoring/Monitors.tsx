import { useEffect } from 'react';
import { sampleRendererMemory } from '@/canvas/model/stalls/memorySampler';
import { UiFreezeMonitor } from './freezeMonitor';
import { useStartupTelemetry } from './useStartupTelemetry';
import { useWebHeartbeat } from './useWebHeartbeat';

/** All that watches the running page. It shows nothing, and its code comes after the first frame. */
export function Monitors({ userId }: { userId: unknown }) {
  useStartupTelemetry();
  useWebHeartbeat(userId);
  useEffect(UiFreezeMonitor, []);
  useEffect(sampleRendererMemory, []);
  return null;
}

/*
 * Reduces the browser's GPU answer to the few fields that reports and the heartbeat carry, leaving
 * unknown ones undefined.
 */
import type { GpuMode } from '@/common/bridge/diagnosticsApi';
import { isFilledText } from '@/common/texts';
import type { GpuInfo } from './records';

/**
 * The last resort for a vendor, used when neither the device nor the GL strings name one.
 */
const vendorNames: Record<number, string> = {
  4098: 'AMD',
  4203: 'Apple',
  4318: 'NVIDIA',
  5045: 'ARM',
  5140: 'Microsoft',
  20803: 'Qualcomm',
  32902: 'Intel',
};

const firstText = (...values: unknown[]) => values.find(isFilledText);

/** The browser composes pages on the processor, for want of a usable graphics driver. */
export function isSoftwareRendering(status: Record<string, string>): boolean {
  // "disabled_software" counts as software rendering. A missing status gives false here, so
  // describeGpuMode checks for it first and answers undefined instead.
  const compositing = status.gpu_compositing;
  return compositing !== undefined && !compositing.startsWith('enabled');
}

export function summarizeGpuInfo(info: GpuInfo | undefined) {
  // With several graphics devices the active one is described. If none is marked active, the first
  // stands in.
  const device = info?.devices.find(({ active }) => active) ?? info?.devices[0];
  const { glVendor, glRenderer } = info?.auxAttributes ?? {};
  return {
    gpu_vendor: firstText(device?.vendorString, glVendor, vendorNames[device?.vendorId ?? 0]),
    gpu_renderer: firstText(device?.deviceString, glRenderer),
    gpu_driver: firstText(device?.driverVersion),
  };
}

export function describeGpuMode(info: GpuInfo | undefined, crashes: number): GpuMode {
  return {
    gpu_crashes: crashes,
    gpu_skia: firstText(info?.auxAttributes.skiaBackendType)?.slice(0, 64),
    gpu_impl: firstText(info?.auxAttributes.glImplementationParts)?.slice(0, 64),
    sw_render: info?.featureStatus.gpu_compositing ? isSoftwareRendering(info.featureStatus) : undefined,
  };
}

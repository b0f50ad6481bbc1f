import type { CanvasNodeData } from '@/canvas/model/records';

export function createDirector3dNodeData(): CanvasNodeData {
  const id = `director-camera-${Date.now()}`;
  const place = { x: 0, y: 1.7, z: 6.5, targetX: 0, targetY: 1.5, targetZ: 0 };
  return {
    nodeKind: 'director3d',
    prompt: '3D导演台',
    status: 'idle',
    director3dFrame: 'none',
    director3dElements: [],
    director3dCameras: [{ id, name: 'A机位', ...place, fov: 42, frame: 'none' }],
    director3dActiveCameraId: id,
    director3dViewportMode: 'director',
    director3dOrbitYaw: 0.1,
    director3dOrbitPitch: 0.24,
    director3dOrbitDistance: 9,
    director3dOrbitTargetX: 0,
    director3dOrbitTargetY: 1.4,
    director3dOrbitTargetZ: 0,
  };
}

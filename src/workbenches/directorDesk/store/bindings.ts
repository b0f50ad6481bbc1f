import type { DirectorCamera, Vec3 } from '../records';

/** A request for pictures of the scene, which the viewport takes. */
export interface ViewportCaptureRequest {
  /** The camera that gets the pictures; the active one by default. */
  cameraId?: string;
  /** One picture, or a ring of four or twelve around the centre of the view. */
  preset: 'current' | 'four' | 'twelve';
  source?: 'camera-panel' | 'capture-panel';
}

export interface ViewportCaptureShot {
  label: string;
  /** The `asset://` address of the stored picture. */
  dataUrl: string;
  meta: {
    mode: 'director' | 'camera';
    cameraId?: DirectorCamera['id'];
    fov: number;
    position: Vec3;
    target: Vec3;
  };
}

let lookedAt = (): Vec3 => [0, 0, 0];

/** Lets the viewport tell where the user looks, which is where new things appear. Answers how to stop. */
export function provideLookedAt(get: () => Vec3): () => void {
  const before = lookedAt;
  lookedAt = get;
  return () => {
    lookedAt = before;
  };
}

export const placeLookedAt = () => lookedAt();

type CaptureHandler = (request: ViewportCaptureRequest) => Promise<ViewportCaptureShot[]>;

let captureHandler: CaptureHandler | undefined;

/** Lets the viewport take pictures while it is open. Answers how to stop. */
export function provideViewportCapture(handler: CaptureHandler): () => void {
  captureHandler = handler;
  return () => {
    if (captureHandler === handler) captureHandler = undefined;
  };
}

export async function captureViewport(request: ViewportCaptureRequest): Promise<ViewportCaptureShot[]> {
  if (!captureHandler) throw new Error('Viewport capture handler is not registered');
  return captureHandler(request);
}

import type { DirectorCamera, Vec3 } from '../records';

/** What the viewport does for whoever needs pictures of the scene. */
export interface ViewportCaptureRequest {
  /** Without one, the pictures belong to the active camera. */
  cameraId?: string;
  /** One picture, or a ring of four or twelve around what the view looks at. */
  preset: 'current' | 'four' | 'twelve';
  source?: 'camera-panel' | 'capture-panel';
}

export interface ViewportCaptureShot {
  label: string;
  /** The stored picture: an `asset://` address. */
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

/** The viewport tells where the user looks, for as long as it shows: what is new appears there. */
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

/** The viewport takes pictures for as long as it shows. Answers how to stop. */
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

import { useEffect, useState } from 'react';
import { type FaceDetectionResult, faceDetect } from '../../recognition/faces/faceDetect';

/** The faces of a picture; nothing while they are looked for. */
export function useFaces(image: string): FaceDetectionResult | undefined {
  const [found, setFound] = useState<{ image: string; result: FaceDetectionResult }>();
  useEffect(() => {
    let isCurrent = true;
    void faceDetect(image).then(result => isCurrent && setFound({ image, result }));
    return () => {
      isCurrent = false;
    };
  }, [image]);
  return found?.image === image ? found.result : undefined;
}

import { useThree } from '@react-three/fiber';
import { useEffect, useState } from 'react';
import { RepeatWrapping, type Texture, type WebGLRenderTarget } from 'three';
import { createLog } from '@/common/log';
import { rasterizeImage } from '@/storage/media/output/renderImagePlan';
import { uploadBitmapToSrgbTarget } from '../../../three/renderTargets';

const log = createLog('DirectorDesk');
/** The largest edge of a backdrop, which is also the largest that the picture output draws. */
const maxImageEdge = 8192;

/** Mirrors a texture, since it is seen from inside a sphere. */
export function configurePanoramaTexture(texture: Texture): Texture {
  texture.wrapS = RepeatWrapping;
  texture.repeat.x = -1;
  texture.offset.x = 1;
  return texture;
}

interface Loaded {
  url: string;
  texture?: Texture;
}

/** Keeps a picture as a texture while it is shown. */
export function usePanoramaTexture(url: string): { texture?: Texture; hasFailed: boolean } {
  const { gl, invalidate } = useThree();
  const [loaded, setLoaded] = useState<Loaded>();
  useEffect(() => {
    let isCurrent = true;
    let target: WebGLRenderTarget | undefined;
    const maxEdge = Math.min(maxImageEdge, gl.capabilities.maxTextureSize);
    rasterizeImage(url, { maxEdge, flipY: true })
      .then(bitmap => {
        if (!isCurrent) return bitmap.close();
        target = uploadBitmapToSrgbTarget(gl, bitmap, { wrapS: RepeatWrapping });
        setLoaded({ url, texture: configurePanoramaTexture(target.texture) });
        invalidate();
      })
      .catch(error => {
        if (!isCurrent) return;
        log.warn('全景图纹理加载失败', error);
        setLoaded({ url });
      });
    return () => {
      isCurrent = false;
      target?.dispose();
      setLoaded(undefined);
    };
  }, [url, gl, invalidate]);
  const shown = loaded?.url === url ? loaded : undefined;
  return { texture: shown?.texture, hasFailed: shown !== undefined && !shown.texture };
}

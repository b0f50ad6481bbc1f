/** An image element with its picture in it. */
export function loadImageElement(
  url: string,
  crossOrigin?: 'anonymous' | 'use-credentials',
): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    if (crossOrigin) image.crossOrigin = crossOrigin;
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error('图片加载失败'));
    image.src = url;
  });
}

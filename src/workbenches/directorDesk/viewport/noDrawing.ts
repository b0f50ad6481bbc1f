/**
 * Holds the message that a device can't show 3D pictures.
 */
export const noDrawing = '此设备无法显示 3D 画面';

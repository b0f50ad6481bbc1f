/** The texts of the insert button, by whether the picture is on the project's canvas already. */
export const insertTexts = (isInserted: boolean) =>
  isInserted
    ? { label: '再插入一份', hint: '画布上已有这张图，再放一张副本' }
    : { label: '插入画布', hint: '把这张图送回画布' };

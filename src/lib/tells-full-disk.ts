/** Whether a failure's message says, in the words of a browser or a system, that there is no room left. */
export const tellsFullDisk = (message: string): boolean =>
  /ENOSPC|EDQUOT|no space|quota|is full/i.test(message);

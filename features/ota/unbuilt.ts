/** Stands for a function whose body is being written. Gone with the last of them. */
export const unbuilt = (): never => {
  throw new Error('This function is still being written');
};

/** The reader may no longer see this. A 401 has ended the login by then. */
export const isAccessLoss = (status: number) => status === 401 || status === 403;

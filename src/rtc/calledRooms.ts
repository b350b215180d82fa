/**
 * Rooms of calls that began in this window. How one ended unanswered is told here, wherever its chat is, unless the
 * user gave it up or has already read why it failed.
 */
export const calledRooms = new Set<string>();

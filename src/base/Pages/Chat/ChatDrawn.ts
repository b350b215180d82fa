import { createContext } from 'react';

/** For what stands around the messages and takes long to draw: true once they have been painted. */
export const ChatDrawn = createContext(false);

/**
 * The order of dialogs that can come at any time, as calls do: above every other dialog, picture and guide, and the
 * later above the earlier. Toasts lie higher still.
 */
export const ABOVE_ALL = 1990;

/** The application's name wherever people see it. */
export const appName = "Lumora";

export { finishGuidedTour, startGuidedTour } from "./tour/guided_tour.tsx";

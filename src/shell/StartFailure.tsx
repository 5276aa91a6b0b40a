/*
 * Tells the user that the start has failed and offers one way on: the button reloads the page,
 * which runs the start again from the beginning.
 */
import Typography from "@mui/material/Typography";
import { Button } from "../ui/buttons/Button";
import "./viewport.css";

/** Stands in the page when Vexo can't go on. */
export function StartFailure() {
  return (
    <div className="start-failure">
      <Typography variant="h3" component="h1">
        Vexo could not start
      </Typography>
      <Typography>
        Something that it needs could not be loaded. Nothing that is kept on this device is lost.
      </Typography>
      <Button look="primary" onClick={() => location.reload()}>
        Try Again
      </Button>
    </div>
  );
}

// The curves by which resampling weighs the source's pixels. x is the distance in source pixels.
#pragma once

using ResampleKernel = double (*)(double x);

double BoxKernel(double x);
double TriangleKernel(double x);
double HermiteKernel(double x);
double QuadraticKernel(double x);
double BSplineKernel(double x);
double Lanczos3Kernel(double x);
double MitchellKernel(double x);
